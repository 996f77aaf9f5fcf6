import { readSession, removeSession, writeSession } from '@/base/storage';

const KEY = 'vq.unansweredInvite';

/** The invitation that was opened last while nobody has answered yet: a page that begins anew opens it again. */
export const unansweredInvite = {
  read: () => readSession(KEY) ?? '',
  note: (token: string) => void writeSession(KEY, token),
  settle: () => removeSession(KEY),
};
