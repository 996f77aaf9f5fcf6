/*
 * Registers the endpoints for single messages: read one, remove some, edit a text, post a stored
 * voice and play a game. The handlers check what the caller may do before they change anything,
 * mostly through the two guards at the top, which turn the codes of `im` into refusals. The two
 * that post pass their request ID to `answerOnce` together with the work to be done. Removing for
 * everybody and editing also touch the pins, since these hold copies of messages.
 */
import { randomInt } from 'node:crypto';
import { newID } from '@platform/server/account/secrets';
import { answerOnce, requestIDField } from '@platform/server/answers';
import { customMessage } from '@platform/server/customMessage';
import type { Endpoints } from '@platform/server/http/endpoints';
import { badRequest, notAllowed, Refusal } from '@platform/server/http/refusal';
import { objectOf } from '@platform/server/objects/objectStore';
import type { Platform } from '@platform/server/platform';
import { z } from 'zod';
import { CHAT_CONTENT_TYPES } from '@/im/types';
import { CUSTOM_MESSAGE_TYPE } from '@/messages/customTypes';
import { idOf, receiverIn } from './conversationPeers';
import { renewPins } from './pins';
import { removeForAll } from './removeForAll';

const BUDGET = [[20, 1000, 20804]] as const;

/**
 * The upper bound of `randomInt` is excluded: a dice gives 1 to 6, and `rps` gives 0, 1 or 2.
 * `description` is the text that goes with the custom message.
 */
const GAMES = {
  dice: { customType: CUSTOM_MESSAGE_TYPE.Dice, roll: () => randomInt(1, 7), description: '[Dice]' },
  rps: { customType: CUSTOM_MESSAGE_TYPE.Rps, roll: () => randomInt(3), description: '[Rock Paper Scissors]' },
};

const conversationField = z.string().max(200);

export function addMessageEndpoints(platform: Platform, { user, admin }: Endpoints) {
  const { db, im } = platform;
  // `mayPost` answers with an error code, and 0 lets the caller pass. The code itself goes into
  // the refusal, so the app learns which rule stopped it.
  const requireMayPost = (userID: string, to: string) => {
    const errCode = im.mayPost(userID, to);
    if (errCode) throw new Refusal(errCode, 'You cannot write here');
  };
  /** What was said to somebody is changed for that person only as long as one could still say it. */
  const requireMayReach = (userID: string, conversationID: string) => {
    // For `si_a_b` asked by a, this checks whether a may reach b. `receiverIn` throws first if the
    // caller is neither of the two. Unlike above, the code is dropped and every case gets the same
    // refusal.
    if (im.mayReach(userID, idOf(receiverIn(conversationID, userID)))) throw notAllowed('Not for the others now');
  };

  user(
    '/msg/get',
    z.object({ conversationID: conversationField, seq: z.number().int().min(1) }),
    ({ conversationID, seq }, { userID }) => {
      const message = im.readableMessage(userID, conversationID, seq);
      if (!message) throw new Refusal(20802, 'No such message');
      return message;
    },
    // whoever forwards many asks for them all at once
    { budget: [[100, 1000, 20804]] },
  );

  user(
    '/user/delete_msg',
    z.object({
      conversationID: conversationField,
      seqs: z.array(z.number().int().min(1)).min(1).max(1000),
      /** What the person was told. Older apps do not say it: there operators mean everybody. */
      forEveryone: z.boolean().optional(),
    }),
    ({ conversationID, seqs, forEveryone }, { userID, isAdmin }) => {
      // Whoever has left a group still has its chat.
      if (!(forEveryone ?? isAdmin)) return im.remove(conversationID, seqs, userID);
      // Reached when `forEveryone` is true, or when it is left out by an operator. An operator who
      // sends false has already taken the personal path above, and anybody else gets here only by
      // asking for everybody outright.
      if (!isAdmin) throw notAllowed('Only for operators');
      if (!im.takesPart(userID, conversationID)) throw notAllowed('Not a conversation of yours');
      requireMayReach(userID, conversationID);
      removeForAll(platform, conversationID, seqs, userID);
    },
    { budget: BUDGET },
  );

  admin(
    '/user/edit_msg',
    z.object({ conversationID: conversationField, seq: z.number().int().min(1), text: z.string() }),
    ({ conversationID, seq, text }, { userID }) => {
      const message = im.message(userID, conversationID, seq);
      if (!message) throw new Refusal(20802, 'No such message');
      // Being an operator is not enough: the message must also be the caller's own, and plain
      // text.
      if (message.sendID !== userID || message.contentType !== CHAT_CONTENT_TYPES.text)
        throw notAllowed('Only your own texts');
      // Trimming serves the test only. A text with spaces around it is stored just as it came.
      if (text.trim() === '') throw badRequest('The text is empty');
      requireMayReach(userID, conversationID);
      // The message and its pinned copies change in one transaction, so that a pin does not go on
      // showing the old words.
      db.transact(() => {
        im.edit(conversationID, seq, text);
        // Read again, because `message` above was fetched before the edit and the pins store the
        // whole message.
        const edited = im.message(userID, conversationID, seq);
        if (edited) renewPins(db, conversationID, edited);
      });
    },
    { budget: BUDGET },
  );

  admin(
    '/user/silent_forward',
    z.object({
      recvID: z.string().max(64),
      contentType: z.literal(CHAT_CONTENT_TYPES.voice),
      content: z.object({ sourceUrl: z.string().max(1000), duration: z.number().min(0).max(3600) }),
      requestID: requestIDField,
    }),
    ({ recvID, content: { sourceUrl, duration }, requestID }, { userID }) => {
      const object = objectOf(db, sourceUrl);
      if (!object || !/^(audio|video)\//.test(object.mime)) throw new Refusal(1410, 'Not a voice on our storage');
      requireMayPost(userID, recvID);
      // Address, size and type come from the stored object and not from the request. Only
      // `duration` is taken over as the app gave it, within the 0 to 3600 that the schema allows.
      const content = {
        uuid: newID(),
        sourceUrl: `/object/${object.key}`,
        duration,
        dataSize: object.bytes,
        soundType: object.mime,
      };
      // The endpoint's name is part of the key, so a request ID that was also used for `send_game`
      // does not count as the same request. The answer to the app carries nothing of the posted
      // message.
      answerOnce(db, userID, `silent_forward ${requestID}`, () =>
        im.post({ sendID: userID, recvID, contentType: CHAT_CONTENT_TYPES.voice, content }),
      );
    },
    { budget: BUDGET },
  );

  user(
    '/msg/send_game',
    z.object({ conversationID: conversationField, gameType: z.enum(['dice', 'rps']), requestID: requestIDField }),
    ({ conversationID, gameType, requestID }, { userID }) => {
      // Holds either `recvID` or `groupID`, which is why it can be spread into the post below for
      // both kinds of chat.
      const to = receiverIn(conversationID, userID);
      requireMayPost(userID, idOf(to));
      const { customType, roll, description } = GAMES[gameType];
      return answerOnce(db, userID, `send_game ${requestID}`, () => {
        // Rolled on the server and only once per run of this callback: the value in the chat and
        // the value in the answer are the same.
        const value = roll();
        im.post({ sendID: userID, ...to, ...customMessage({ customType, data: { value } }, description) });
        return { value };
      });
    },
    { budget: BUDGET },
  );
}
