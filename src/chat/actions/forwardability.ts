import { CHAT_CONTENT_TYPES, type ImMessage } from '@/im/types';
import { collectedOriginalOf } from '@/messages/customPayload';
import { canForwardMessage, isMoneyOrInviteMessage } from './messageRules';

/** Why messages cannot be forwarded; voice is refused to all but operators. */
export type Forwardability = 'allowed' | 'deniedVoice' | 'deniedType';

const isVoice = (message: ImMessage): boolean => {
  const original = collectedOriginalOf(message);
  return original ? isVoice(original) : message.contentType === CHAT_CONTENT_TYPES.voice;
};

function forwardabilityOf(message: ImMessage, privileged: boolean): Forwardability {
  if (isMoneyOrInviteMessage(message)) return 'deniedType';
  if (canForwardMessage(message, privileged)) return 'allowed';
  return isVoice(message) ? 'deniedVoice' : 'deniedType';
}

export function selectionForwardability(messages: readonly ImMessage[], privileged: boolean): Forwardability {
  const answers = messages.map((message) => forwardabilityOf(message, privileged));
  if (answers.length === 0 || answers.includes('deniedType')) return 'deniedType';
  return answers.includes('deniedVoice') ? 'deniedVoice' : 'allowed';
}
