import { businessApi } from './client';

/** Deletes messages on both sides; operators only. */
export const deleteMessagesOnServer = (conversationID: string, seqs: number[]) =>
  businessApi.post<unknown>('/user/delete_msg', { conversationID, seqs });

export const editMessageOnServer = (conversationID: string, seq: number, text: string) =>
  businessApi.post<unknown>('/user/edit_msg', { conversationID, seq, text });

interface SilentVoiceContent {
  sourceUrl: string;
  duration: number;
  dataSize: number;
  uuid: string;
}

export const silentForward = (recvID: string, contentType: number, content: SilentVoiceContent) =>
  businessApi.post<unknown>('/user/silent_forward', { recvID, contentType, content });
