/*
 * Chooses the toast for the end of a call and for messages during it. Both choices depend on the
 * role, since caller and callee need to hear different things, and `undefined` means that nothing
 * is shown. The results carry text keys, not finished texts.
 */
import { fieldsOf } from '@/base/records';
import type { CallRefusal, CallUserMessage } from './callEvents';
import type { CallEndReason, CallRole } from './callState';
import { MIC_FAILURE_TEXT_KEYS } from './micProbe';

export interface CallToast {
  /** of the mobile texts */
  key: string;
  tone: 'info' | 'error';
}

const info = (key: string): CallToast => ({ key, tone: 'info' });
const error = (key: string): CallToast => ({ key, tone: 'error' });

const END_TOASTS: Partial<Record<CallEndReason, CallToast>> = {
  ended: info('uirCallEnded'),
  disconnected: error('uirCallDisconnected'),
};

/**
 * Consulted for the caller alone, after `END_TOASTS` has given nothing: "missed" tells the caller
 * of no answer, while the callee gets no toast.
 */
const CALLER_END_TOASTS: Partial<Record<CallEndReason, CallToast>> = {
  rejected: error('uirCallPeerDeclined'),
  missed: error('uirCallPeerNoAnswer'),
  busy: error('uirCallPeerBusy'),
};

const REFUSAL_TEXTS: Record<CallRefusal, string> = {
  notFriend: 'uirCallNotFriend',
  blocked: 'callFail',
  busy: 'uirCallPeerBusy',
};

/** What a person reads when the call is over; nothing when they ended it themselves or know already. */
export const callEndToast = (reason: CallEndReason | null, role: CallRole): CallToast | undefined =>
  reason ? (END_TOASTS[reason] ?? (role === 'caller' ? CALLER_END_TOASTS[reason] : undefined)) : undefined;

/**
 * Takes the failure's `message`, or the failure itself as text, in lower case. The order counts: a
 * text with both "blocked" and "timeout" gives `callFail`, while "Request timed out" gives
 * `callTimeoutError`.
 */
function classifyConnectError(failure: unknown): string {
  const text = String(fieldsOf(failure).message ?? failure).toLowerCase();
  if (text.includes('1302') || text.includes('blocked')) return 'callFail';
  return text.includes('timeout') || text.includes('timed out') ? 'callTimeoutError' : 'callConnectFailed';
}

export function callMessageToast(message: CallUserMessage, role: CallRole): CallToast | undefined {
  switch (message.message) {
    case 'registerFailed':
      // Without a refusal in `args` the general hint is shown.
      return error(message.args ? REFUSAL_TEXTS[message.args] : 'callRegisterFailedHint');
    case 'tokenFailed':
      return role === 'callee' ? error('callAnswerFailedHint') : undefined;
    case 'connectFailed':
      // Stays silent when there is no cause or the cause is "room".
      return message.args && message.args !== 'room' ? error(classifyConnectError(message.args)) : undefined;
    case 'handledElsewhere':
      return info(message.args ? 'otherCallAnswered' : 'otherCallDeclined');
    case 'micFailed':
      return error(MIC_FAILURE_TEXT_KEYS[message.args]);
    case 'peerMute':
      return info('uirCallPeerMute');
    case 'droppedBusy':
      return undefined;
  }
}
