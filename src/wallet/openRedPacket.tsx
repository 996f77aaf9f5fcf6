/*
 * Turns a tap on a chat message into one of two ways: straight to the packet's details when its
 * known state leaves only those, otherwise to a card that offers to open it. The state is read
 * once, at the tap. The card reports back through `leave`, which closes it and passes on any
 * detail it has already got.
 */
import type { ImMessage } from '@/im/types';
import { senderNameOrEmpty } from '@/messages/senderName';
import { showOverlay } from '@/ui/feedback';
import { parseFinanceCard } from './financeCard';
import { goToPacketDetail, type PacketDetail } from './packetDetail';
import { packetViewSnapshot } from './packetStates';
import { RedPacketOpenSheet } from './RedPacketOpenSheet';

/** A tap on a red packet: to open it, or to see who has what of it. */
export function openRedPacket(message: ImMessage): void {
  const card = parseFinanceCard(message);
  // Other messages, and packets without an id, are ignored silently.
  if (card?.kind !== 'packet' || !card.packetID) return;
  const senderName = senderNameOrEmpty(message);
  const senderFaceURL = message.senderFaceUrl ?? '';
  const goOn = (detail?: PacketDetail) => goToPacketDetail(card.packetID, { detail, senderName, senderFaceURL });
  if (packetViewSnapshot(card).action === 'detail') {
    goOn();
    return;
  }

  let isOpen = true;
  const leave = (detail: PacketDetail | undefined) => {
    // The card may report after the person has closed it; without this they would be taken to a
    // page they had turned away from.
    if (!isOpen) return;
    // `overlay` is assigned below, so `leave` must not run before `showOverlay` has returned.
    overlay.close();
    goOn(detail);
  };
  const overlay = showOverlay({
    layout: 'card',
    title: card.blessing || undefined,
    content: (
      <RedPacketOpenSheet
        packetID={card.packetID}
        blessing={card.blessing}
        senderID={card.senderID ?? message.sendID}
        senderName={senderName}
        senderFaceURL={senderFaceURL}
        onLeave={leave}
        onClose={() => overlay.close()}
      />
    ),
    onGone: () => {
      isOpen = false;
    },
  });
}
