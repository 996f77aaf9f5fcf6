import { callOrTell } from '@/call/callHost';
import type { CallMediaType } from '@/call/callState';
import type { ChatSubject } from '@/conversations/useChatSubject';

/** Calls the other person of a chat. */
export const callPeer = ({ peerID = '', title, faceURL = '' }: ChatSubject, mediaType: CallMediaType) =>
  callOrTell({ userID: peerID, nickname: title, faceURL }, mediaType);
