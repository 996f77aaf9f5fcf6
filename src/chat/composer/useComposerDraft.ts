import { type RefObject, useEffect, useRef, useState } from 'react';
import { useLatest } from '@/base/useLatest';
import { messageTextOf } from '@/chat/bubbles/RichText';
import { draftTextOf, flushAllDrafts, saveDraft, useDraftState } from '@/conversations/draftSaver';
import type { ImMessage } from '@/im/types';
import { usePageContext } from '@/mobile/shell/frame/pageContext';
import type { ComposerInputHandle } from './useComposerText';

/** Edits that were not stored, by message: left with the chat, or refused. They are there at the next try. */
const unfinishedEdits = new Map<string, string>();

export const finishEdit = ({ clientMsgID }: ImMessage): void => void unfinishedEdits.delete(clientMsgID);
export const keepEdit = ({ clientMsgID }: ImMessage, text: string): void => void unfinishedEdits.set(clientMsgID, text);

/** After a key press the person may still be in the middle of a sentence. */
const WRITING_MS = 5000;

/** Keeps the chat's draft and the input together. While a message is edited the draft rests. */
export function useComposerDraft(
  conversationID: string,
  input: RefObject<ComposerInputHandle | null>,
  editing: ImMessage | undefined,
) {
  const { active } = usePageContext();
  const draft = useDraftState(conversationID);
  const [initialDraft] = useState(draft.text);
  /** what the input was last given, or has reported */
  const known = useRef(draft.text);
  const typedAt = useRef(Number.NEGATIVE_INFINITY);
  const wasEditing = useRef(false);
  const edited = useLatest(editing);

  useEffect(() => {
    if (!editing && !wasEditing.current) return;
    wasEditing.current = editing !== undefined;
    if (!editing) known.current = draftTextOf(conversationID);
    input.current?.setText(
      editing ? (unfinishedEdits.get(editing.clientMsgID) ?? messageTextOf(editing)) : known.current,
    );
    if (editing) input.current?.focus();
  }, [editing, conversationID, input]);

  // The draft was changed on another device. What was typed here since the last time it was stored stays.
  useEffect(() => {
    const isStored = !edited.current && input.current?.getText() === known.current;
    if (!isStored || draftTextOf(conversationID) !== draft.text || draft.text === known.current) return;
    const isWriting = active && document.hasFocus() && performance.now() - typedAt.current < WRITING_MS;
    if (isWriting && known.current) {
      saveDraft(conversationID, known.current);
      return;
    }
    known.current = draft.text;
    input.current?.setText(draft.text);
  }, [draft, conversationID, input, active]);

  // The same chat may have been open in a page above this one, and its draft been changed or sent there.
  useEffect(() => {
    const saved = draftTextOf(conversationID);
    if (!active || edited.current || saved === known.current || input.current?.getText() !== known.current) return;
    known.current = saved;
    input.current.setText(saved);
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
      const isTyped = typed !== known.current;
      if (isTyped) typedAt.current = performance.now();
      known.current = typed;
      if (isTyped) saveDraft(conversationID, typed);
    },
    /** What stood in the input has been sent. */
    clearSent: () => {
      known.current = '';
      saveDraft(conversationID, '');
      void flushAllDrafts();
    },
    /** Puts a text back that could not be sent, unless something else has been written since. */
    giveBack: (unsent: string) => {
      const current = edited.current ? null : input.current;
      if (draftTextOf(conversationID) || current?.getText()) return;
      saveDraft(conversationID, unsent);
      current?.setText(unsent);
    },
  };
}
