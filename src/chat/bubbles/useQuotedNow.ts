/*
 * Finds the present text of a quoted message, first in the loaded page, then in the local store.
 * Until a corrected original is found, the copy inside the answer is shown.
 */
import { useContext, useEffect, useState } from 'react';
import { useStore } from 'zustand';
import { PageHistory } from '@/conversations/pageHistory';
import { findLocalMessage } from '@/conversations/sendPrepared';
import type { ImMessage } from '@/im/types';
import { isEditedMessage } from './RichText';

/** An answer carries a copy of what it answers: when that was corrected since, it is shown as it reads now. */
export function useQuotedNow({ conversationID = '', quoteElem }: ImMessage): ImMessage | undefined {
  const copy = quoteElem?.quoteMessage;
  const quotedID = copy?.clientMsgID ?? '';
  const listed = useStore(useContext(PageHistory), ({ messageList }) =>
    messageList.find(({ clientMsgID }) => clientMsgID === quotedID),
  );
  const [stored, setStored] = useState<ImMessage>();
  // The store is asked only when the page lacks the message and both IDs are known.
  const mustLookUp = !listed && quotedID !== '' && conversationID !== '';
  useEffect(() => {
    if (!mustLookUp) return;
    // An answer that arrives after the quote has changed or the bubble has gone is dropped.
    let isCurrent = true;
    void findLocalMessage(conversationID, quotedID).then((found) => isCurrent && setStored(found));
    return () => {
      isCurrent = false;
    };
  }, [conversationID, quotedID, mustLookUp]);
  // `stored` may still belong to the quote before this one, so its ID is compared.
  const original = listed ?? (stored?.clientMsgID === quotedID ? stored : undefined);
  return original && isEditedMessage(original) ? original : copy;
}
