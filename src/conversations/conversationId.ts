import { useCallback, useEffect, useState } from 'react';
import { describeError, diagLog } from '@/diagnostics/diagLog';
import { IMSDK } from '@/im/imsdk';
import { type ImConversation, SESSION_TYPE } from '@/im/types';
import { useKnownConversation } from '@/store/useConversationStore';

type ParsedConversationID =
  | { sessionType: typeof SESSION_TYPE.group; groupID: string }
  | { sessionType: typeof SESSION_TYPE.single; userID: string };

/** Whom a conversation is with, by its ID alone. */
export function parseConversationID(conversationID: string, selfUserID: string): ParsedConversationID | undefined {
  if (conversationID.startsWith('sg_')) {
    const groupID = conversationID.slice(3);
    return groupID ? { sessionType: SESSION_TYPE.group, groupID } : undefined;
  }
  const [, first, second] = /^si_([^_]+)_(.+)$/.exec(conversationID) ?? [];
  if (!first || !second) return undefined;
  if (first === selfUserID) return { sessionType: SESSION_TYPE.single, userID: second };
  return second === selfUserID ? { sessionType: SESSION_TYPE.single, userID: first } : undefined;
}

interface ConversationLookup {
  /** nothing while it is looked for, or when there is none */
  conversation?: ImConversation;
  failed: boolean;
  retry(): void;
}

/** One conversation: at once when the list or the open chat holds it, else as the core finds it. */
export function useConversationByID(conversationID: string): ConversationLookup {
  const known = useKnownConversation(conversationID);
  const isKnown = known !== undefined;
  const [answer, setAnswer] = useState<{ id: string; fetched?: ImConversation }>();
  const [attempt, setAttempt] = useState(0);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another attempt asks again
  useEffect(() => {
    if (isKnown) return;
    let isWanted = true;
    setAnswer(undefined);
    const settle = (fetched?: ImConversation) => {
      if (isWanted) setAnswer({ id: conversationID, fetched });
    };
    IMSDK.getMultipleConversation([conversationID]).then(
      ({ data }) => settle(data[0]),
      (error: unknown) => {
        diagLog(`chatInfo: 取会话失败 ${describeError(error)}`, 'warn');
        settle();
      },
    );
    return () => {
      isWanted = false;
    };
  }, [conversationID, isKnown, attempt]);
  const retry = useCallback(() => setAttempt((count) => count + 1), []);
  const current = answer?.id === conversationID ? answer : undefined;
  const conversation = known ?? current?.fetched;
  return { conversation, failed: current !== undefined && !conversation, retry };
}
