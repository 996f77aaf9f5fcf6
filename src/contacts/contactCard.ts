/*
 * Sends a person's contact card to a chat that the user picks. The picked target is turned into a
 * conversation first, and the promise settles after the outcomes of the sending are known.
 */
import { openPicker } from '@/components/picker/pickerRegistry';
import { sendChatMessage } from '@/conversations/sendChatMessage';
import { IMSDK } from '@/im/imsdk';
import { SESSION_TYPE } from '@/im/types';

interface ContactCard {
  userID: string;
  nickname: string;
  faceURL: string;
}

/** Lets the user choose a chat and sends the person's card there. */
export async function sendContactCard(card: ContactCard): Promise<void> {
  // Leaving the picker without a choice ends quietly and is no failure. The person on the card is
  // excluded from the targets.
  const [target] = (await openPicker({ scene: 'card', excludeIDs: [card.userID] })) ?? [];
  if (!target) return;
  const isGroup = target.kind === 'group';
  const { data } = await IMSDK.getOneConversation({
    sourceID: target.id,
    sessionType: isGroup ? SESSION_TYPE.group : SESSION_TYPE.single,
  });
  const receiver = isGroup ? { groupID: target.id } : { userID: target.id };
  const result = await sendChatMessage({ conversationID: data.conversationID, ...receiver }, { kind: 'card', ...card });
  if (!result.ok) throw new Error(`send card failed: ${result.reason}`);
  // An ok result does not yet mean delivery; one failed outcome is enough to reject.
  const outcomes = await result.settled;
  if (outcomes.some(({ status }) => status === 'failed')) throw new Error('send card failed');
}
