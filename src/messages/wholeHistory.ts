import { businessApi } from '@/api/client';
import type { ImMessage } from '@/im/types';

/** True when only the first of the forwarded messages came along. */
export const isShortHistory = ({ mergeElem }: ImMessage): boolean => Boolean(mergeElem?.count);

/** The message with all that was forwarded in it. */
export async function withWholeHistory(message: ImMessage): Promise<ImMessage> {
  if (!isShortHistory(message)) return message;
  const { conversationID, seq } = message;
  const { data } = await businessApi.post<ImMessage>('/msg/get', { conversationID, seq }, { isRepeatable: true });
  return { ...message, mergeElem: data.mergeElem };
}
