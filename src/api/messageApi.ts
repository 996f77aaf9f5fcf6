/*
 * Posts deletions, edits and silent forwards of messages to the business server, all marked as
 * repeatable.
 */
import { newOperationID } from '@/base/ids';
import { businessApi } from './client';

/** Only operators delete for everyone, and are refused where nothing of theirs may reach the others. */
export const deleteMessagesOnServer = (conversationID: string, seqs: number[], forEveryone?: boolean) =>
  businessApi.post<unknown>('/user/delete_msg', { conversationID, seqs, forEveryone }, { isRepeatable: true });

/**
 * Carries the whole new text and not a difference, so a second sending asks for the same result.
 */
export const editMessageOnServer = (conversationID: string, seq: number, text: string) =>
  businessApi.post<unknown>('/user/edit_msg', { conversationID, seq, text }, { isRepeatable: true });

interface SilentVoiceContent {
  sourceUrl: string;
  duration: number;
  dataSize: number;
  uuid: string;
}

/**
 * The `requestID` is made once per call of this function: calling it again sends a new ID, and so
 * a new request rather than a repeat.
 */
export const silentForward = (recvID: string, contentType: number, content: SilentVoiceContent) =>
  businessApi.post<unknown>(
    '/user/silent_forward',
    { recvID, contentType, content, requestID: newOperationID() },
    { isRepeatable: true },
  );
