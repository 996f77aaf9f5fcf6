/*
 * Lets people pin messages, unpin them and list the pins of a conversation. A pin belongs either
 * to everybody or to one person, and this owner decides who is told of a change. Requests pass the
 * checks on membership, role and reach first; then the rows change and the news goes out within
 * one transaction. Both ways of unpinning share `removePins`, which also handles two people who
 * can no longer reach each other.
 */
import { findUser } from '@platform/server/account/users';
import { customMessage } from '@platform/server/customMessage';
import type { Endpoints } from '@platform/server/http/endpoints';
import { notAllowed, Refusal } from '@platform/server/http/refusal';
import type { Platform } from '@platform/server/platform';
import { z } from 'zod';
import { FIRST_NOTICE_TYPE, type ImMessage, ROLE_LEVEL } from '@/im/types';
import { CUSTOM_MESSAGE_TYPE as TYPE } from '@/messages/customTypes';
import { idOf, readersOf, receiverIn } from './conversationPeers';
import { addPin, EVERYBODY, isPinned, leavePins, pinLengths, pinsFor } from './pins';

/**
 * Counted for each owner: 100 pins for everybody leave room for 100 of a person's own in the same
 * chat.
 */
const PINS_MAX = 100;
/** A device loads them all with each visit to the chat. */
const PINS_BYTES_MAX = 2 * 1024 * 1024;
/** Money, calls and invitations change or run out: a pinned copy would mislead. */
const NEVER_PINNED = [TYPE.CallRecord, TYPE.RedPacket, TYPE.Transfer, TYPE.GroupInviteCard];

function isPinnable({ customElem, contentType }: ImMessage) {
  // Content types from this number upwards are notices, not something a person said.
  if (contentType >= FIRST_NOTICE_TYPE) return false;
  if (!customElem) return true;
  const { customType } = JSON.parse(customElem.data) as { customType?: string | number };
  // Compared as text, since the stored type may be a number or a string: 5 and "5" are the same
  // kind. A custom message without a type matches none of them and can be pinned.
  return !NEVER_PINNED.some((type) => String(type) === String(customType));
}

/**
 * `pinType` 1 pins for everybody, 0 for the caller alone. `messageSeq` has no minimum here, so
 * that a message without a number yet gets the handler's own refusal instead of a schema error.
 */
const pinBody = z.object({
  conversationID: z.string().max(200),
  messageSeq: z.number().int(),
  pinType: z.union([z.literal(0), z.literal(1)]),
  notify: z.boolean().default(false),
});

export function addPinEndpoints({ db, im }: Platform, { user }: Endpoints) {
  const requirePart = (conversationID: string, userID: string) => {
    if (!im.takesPart(userID, conversationID)) throw notAllowed('Not a conversation of yours');
  };

  /** In groups only owner and admins pin and unpin. */
  const mayPin = (conversationID: string, userID: string) => {
    // Either of two people may pin; the role counts only in groups.
    const to = receiverIn(conversationID, userID);
    return !('groupID' in to) || im.roleOf(to.groupID, userID) >= ROLE_LEVEL.admin;
  };

  const mayReach = (conversationID: string, userID: string) =>
    im.mayReach(userID, idOf(receiverIn(conversationID, userID))) === 0;

  // The signal names the conversation but carries no pins. A change to somebody's own pins is told
  // to that person alone.
  const announce = (conversationID: string, userID: string, ownerID: string) => {
    const readers = ownerID === EVERYBODY ? readersOf(im, conversationID, userID) : [userID];
    im.signal(readers, { customType: TYPE.PinUpdate, conversationID });
  };

  user('/msg/pin', pinBody, ({ conversationID, messageSeq, pinType, notify }, { userID }) => {
    requirePart(conversationID, userID);
    const isGroup = conversationID.startsWith('sg_');
    // Groups have no personal pins: `pinType` 0 is refused there even for the owner.
    if (!mayPin(conversationID, userID) || (isGroup && pinType === 0)) throw notAllowed('You cannot pin here');
    // Only pins for everybody need the other side to be in reach. In a chat of two, a pin of one's
    // own still works without it.
    if (pinType === 1 && !mayReach(conversationID, userID)) throw notAllowed('You cannot pin for everybody now');
    if (messageSeq < 1) throw new Refusal(20801, 'This message is not sent yet');
    // what everybody will see comes from the stored message, never from the request
    const message = im.message(userID, conversationID, messageSeq);
    if (!message) throw new Refusal(20802, 'No such message');
    const ownerID = pinType === 1 ? EVERYBODY : userID;
    if (!isPinnable(message)) throw notAllowed('Messages of this kind are not pinned');
    // the answer to the first time got lost: nobody is told of it twice
    if (isPinned(db, conversationID, ownerID, message.clientMsgID)) return;
    // Stands after the check for a repeat, so a repeated request succeeds even when the list is
    // full. The new message is not counted: with 99 pins the hundredth goes in, with 100 the next
    // is refused.
    const lengths = pinLengths(db, conversationID, ownerID);
    const isFull = lengths.length >= PINS_MAX || lengths.reduce((sum, bytes) => sum + bytes, 0) > PINS_BYTES_MAX;
    if (isFull) throw notAllowed('Too many pins');

    db.transact(() => {
      addPin(db, conversationID, ownerID, message, userID);
      // A pin for everybody with `notify` posts a tip into the chat instead of this signal. For a
      // pin of one's own `notify` has no effect.
      if (!notify || ownerID !== EVERYBODY) return announce(conversationID, userID, ownerID);
      const senderName = findUser(db, userID)?.nickname ?? '';
      const text = `${senderName} pinned a message`;
      const tip = { customType: TYPE.PinTip, conversationID, senderName, text };
      im.post({ sendID: userID, ...receiverIn(conversationID, userID), ...customMessage(tip, text) });
    });
  });

  // Without `messageID` it removes all pins that the caller sees.
  const removePins = (conversationID: string, userID: string, messageID?: string) => {
    requirePart(conversationID, userID);
    const to = receiverIn(conversationID, userID);
    const isApart = !mayReach(conversationID, userID);
    // Being out of reach stops an admin in a group, while in a chat of two the removal goes on in
    // a changed way below.
    if (!mayPin(conversationID, userID) || (isApart && 'groupID' in to)) throw notAllowed('You cannot unpin here');
    db.transact(() => {
      // each of two people who have parted goes on with pins of their own
      if (isApart && 'recvID' in to && leavePins(db, conversationID, to.recvID, messageID) > 0) {
        // The shared pins now belong to the other person, whose list looks the same as before, so
        // only the caller is told. This has to come before the loop, which would otherwise delete
        // them for both. If a unpins m1 while apart from b, its shared row becomes b's and the
        // loop finds no shared m1 any more.
        announce(conversationID, userID, userID);
      }
      for (const ownerID of [EVERYBODY, userID]) {
        // The two plain marks take the first and second value, and `?3` uses the third one twice.
        // Null there matches every pin of the owner.
        const { changes } = db.run(
          'delete from pins where conversationID = ? and ownerID = ? and (?3 is null or messageID = ?3)',
          conversationID,
          ownerID,
          messageID ?? null,
        );
        // Nobody is told when nothing was deleted, as with a second unpin of the same message.
        if (changes > 0) announce(conversationID, userID, ownerID);
      }
    });
  };

  user(
    '/msg/unpin',
    z.object({ conversationID: z.string().max(200), messageID: z.string().max(100) }),
    ({ conversationID, messageID }, { userID }) => removePins(conversationID, userID, messageID),
  );

  user('/msg/unpin_all', z.object({ conversationID: z.string().max(200) }), ({ conversationID }, { userID }) =>
    removePins(conversationID, userID),
  );

  user('/msg/get_pins', z.object({ conversationID: z.string().max(200) }), ({ conversationID }, { userID }) => {
    requirePart(conversationID, userID);
    return pinsFor(db, conversationID, userID);
  });
}
