import { businessApi } from '@/api/client';
import { fieldsOf, isRecord, textOf } from '@/base/records';
import type { CallFinishReason, CallMediaType } from './callState';

/** What opens the media room of one call to this user. */
export interface RoomCredentials {
  /** of a media server, or the path of our own room */
  serverUrl: string;
  token: string;
  iceServers: RTCIceServer[];
  /** with a media server: our own room beside it, in which the server sees who is there */
  attendance?: { serverUrl: string; token: string };
}

/** Registers an outgoing call before anything rings. */
export const postCallStart = (callId: string, calleeUserID: string, callType: CallMediaType) =>
  businessApi.post('/call/start', { callId, calleeUserID, callType });

export const postCallFinish = (callId: string, reason: CallFinishReason, duration = 0) =>
  businessApi.post('/call/finish', { callId, reason, duration }, { isRepeatable: true });

function iceServersOf(value: unknown): RTCIceServer[] {
  return (Array.isArray(value) ? value : []).filter(isRecord).flatMap(({ urls, username, credential }) => {
    const addresses = [urls].flat().filter((url) => typeof url === 'string' && url !== '') as string[];
    if (addresses.length === 0) return [];
    return {
      urls: addresses,
      ...(textOf(username) && { username: textOf(username) }),
      ...(textOf(credential) && { credential: textOf(credential) }),
    };
  });
}

export async function getRtcToken(room: string, identity: string): Promise<RoomCredentials> {
  const { data } = await businessApi.post('/user/rtc/get_token', { room, identity });
  const { serverUrl, token, iceServers, attendance } = fieldsOf(data);
  const own = fieldsOf(attendance);
  return {
    serverUrl: textOf(serverUrl),
    token: textOf(token),
    iceServers: iceServersOf(iceServers),
    ...(textOf(own.token) && { attendance: { serverUrl: textOf(own.serverUrl), token: textOf(own.token) } }),
  };
}
