import { type RefObject, useRef } from 'react';
import { addMentions, forgetMentions } from '@/conversations/draftContext';
import { pickMentionMember } from './MentionMemberSheet';
import { insertMention, mentionTriggerIndex } from './textEdit';
import type { ComposerInputHandle } from './useComposerText';

/** For what the person types in a group's chat: an "@" offers its members. */
export function useMentions(
  conversationID: string,
  groupID: string | undefined,
  input: RefObject<ComposerInputHandle | null>,
): (before: string, text: string, caret: number) => void {
  const isChoosing = useRef(false);

  const choose = async (group: string, index: number) => {
    isChoosing.current = true;
    // The sheet notes first what has the focus, and gives it back there.
    const picking = pickMentionMember(group);
    input.current?.blur();
    const mention = await picking;
    isChoosing.current = false;
    if (mention && input.current) {
      const { text, caret } = insertMention(input.current.getText(), index, mention.name);
      addMentions(conversationID, [mention]);
      input.current.setText(text, caret);
    }
    input.current?.focus();
  };
  return (before, text, caret) => {
    if (!text) forgetMentions(conversationID);
    const index = mentionTriggerIndex(before, text, caret);
    if (groupID && index >= 0 && !isChoosing.current) void choose(groupID, index);
  };
}
