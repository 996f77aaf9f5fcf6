import { type RefObject, useEffect, useRef, useState } from 'react';
import { useLatest } from '@/base/useLatest';
import { messageTextOf } from '@/chat/bubbles/RichText';
import { draftTextOf, flushAllDrafts, saveDraft, useDraftState } from '@/conversations/draftSaver';
import type { ImMessage } from '@/im/types';
import { usePageContext } from '@/mobile/shell/frame/pageContext';
import { keepEdit, unfinishedEditOf } from './unfinishedEdits';
import type { ComposerInputHandle } from './useComposerText';

interface DraftOptions {
  editing?: ImMessage;
  /** The first words of a draft were typed: it answers what is being answered here. */
  onBegin: () => void;
  /** The draft may have been changed elsewhere, and so may what it answers. */
  onFollow: () => void;
}

/** Keeps the chat's draft and the input together. While a message is edited the draft rests. */
export function useComposerDraft(
  conversationID: string,
  input: RefObject<ComposerInputHandle | null>,
  { editing, onBegin, onFollow }: DraftOptions,
) {
  const { active } = usePageContext();
  const draft = useDraftState(conversationID);
  const [initialDraft] = useState(draft.text);
  /** what the input was last given, or has reported */
  const known = useRef(draft.text);
  const wasEditing = useRef(false);
  const edited = useLatest(editing);
  const follow = useLatest(onFollow);

  const editedID = editing?.clientMsgID;
  /** Somebody else may change the message meanwhile: the input follows until something is typed. */
  const said = editing && messageTextOf(editing);
  useEffect(() => {
    if (editedID === undefined && !wasEditing.current) return;
    wasEditing.current = editedID !== undefined;
    if (editedID === undefined) known.current = draftTextOf(conversationID);
    const text = editedID === undefined ? known.current : (unfinishedEditOf(editedID) ?? said ?? '');
    if (input.current?.getText() !== text) input.current?.setText(text);
  }, [editedID, said, conversationID, input]);
  useEffect(() => {
    if (editedID !== undefined) input.current?.focus();
  }, [editedID, input]);

  // The draft was changed on another device. What was typed here since the last time it was stored stays.
  useEffect(() => {
    const isStored = !edited.current && input.current?.getText() === known.current;
    if (!isStored || draftTextOf(conversationID) !== draft.text || draft.text === known.current) return;
    known.current = draft.text;
    input.current?.setText(draft.text);
    follow.current();
  }, [draft, conversationID, input]);

  // The same chat may have been open in a page above this one, and its draft been changed or sent there.
  useEffect(() => {
    const saved = draftTextOf(conversationID);
    const isStored = !edited.current && input.current?.getText() === known.current;
    // What is answered without a word yet belongs to this page alone.
    if (!active || !isStored || !(saved || known.current)) return;
    known.current = saved;
    if (input.current?.getText() !== saved) input.current?.setText(saved);
    follow.current();
  }, [active, conversationID, input]);

  return {
    initialDraft,
    localOnly: draft.localOnly && !editing,
    keepText: (typed: string) => {
      if (edited.current) {
        keepEdit(edited.current, typed);
        return;
      }
      // Stored again, a draft that came from another device would outlast its being sent there.
      const before = known.current;
      known.current = typed;
      if (typed === before) return;
      if (!before) onBegin();
      saveDraft(conversationID, typed, before);
    },
    /** What stood in the input has been sent. */
    clearSent: () => {
      const before = known.current;
      known.current = '';
      saveDraft(conversationID, '', before);
      void flushAllDrafts();
    },
    /** Shows what was typed for the edited message again. */
    resumeEdit: () => input.current?.setText(unfinishedEditOf(edited.current?.clientMsgID ?? '') ?? ''),
    /** Puts a text back that could not be sent, unless something else has been written since. */
    giveBack: (unsent: string) => {
      const current = edited.current ? null : input.current;
      if (draftTextOf(conversationID) || current?.getText()) return;
      saveDraft(conversationID, unsent);
      current?.setText(unsent);
    },
  };
}
