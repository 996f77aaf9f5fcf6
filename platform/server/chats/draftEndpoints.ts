import { answerOnce, requestIDField } from '@platform/server/answers';
import type { Endpoints } from '@platform/server/http/endpoints';
import { notAllowed, Refusal } from '@platform/server/http/refusal';
import type { Platform } from '@platform/server/platform';
import { z } from 'zod';
import { isLongerThan } from '@/format/graphemes';
import { CUSTOM_MESSAGE_TYPE } from '@/messages/customTypes';

const DRAFT_MAX_GRAPHEMES = 4000;
/** The largest emoji are made of eleven of them; a letter with more accents than that stops an app. */
const DRAFT_MAX_CHARS = 11 * DRAFT_MAX_GRAPHEMES;
const IDS_MAX = 1000;

export const draftTables = `
  create table if not exists drafts (
    userID text not null, conversationID text not null, text text not null, updatedAt integer not null,
    primary key (userID, conversationID)
  ) strict;
  -- the last one that was taken from each device: it may sleep for days before it asks whether that had arrived
  create table if not exists draftUploads (
    userID text not null, conversationID text not null, deviceID text not null, requestID text not null,
    updatedAt integer not null, primary key (userID, conversationID, deviceID)
  ) strict, without rowid;
`;

const conversationField = z.string().min(1).max(200);

interface Draft {
  text: string;
  updatedAt: number;
}

interface SetAnswer {
  updatedAt: number;
  /** what another device has written meanwhile; nothing was changed then */
  unseenText?: string;
}

let lastTime = 0;
/** Never the same twice: it tells a draft that a device has seen from the next one. */
const nextTime = () => {
  lastTime = Math.max(Date.now(), lastTime + 1);
  return lastTime;
};

export function addDraftEndpoints({ db, im }: Platform, { user }: Endpoints) {
  const findDraft = (userID: string, conversationID: string) =>
    db.get<Draft>('select text, updatedAt from drafts where userID = ? and conversationID = ?', userID, conversationID);

  /** `seenAt`: the time of the copy that the text was made from. A later one of another device's is not overwritten. */
  user(
    '/conversation/set_draft',
    z.object({
      conversationID: conversationField,
      text: z.string(),
      seenAt: z.number().optional(),
      requestID: requestIDField,
    }),
    ({ conversationID, text, seenAt = Number.POSITIVE_INFINITY, requestID }, { userID, session }) => {
      if (text.length > DRAFT_MAX_CHARS || isLongerThan(text, DRAFT_MAX_GRAPHEMES)) {
        throw new Refusal(21101, 'The draft is too long');
      }
      // clearing always works, or the draft of a chat that was left would stay for good
      if (text && !im.takesPart(userID, conversationID)) throw notAllowed('Not a conversation of yours');
      return answerOnce(db, userID, `set_draft ${requestID}`, (): SetAnswer => {
        const stored = findDraft(userID, conversationID) ?? { text: '', updatedAt: 0 };
        if (stored.updatedAt > seenAt) {
          const { updatedAt } = stored;
          return stored.text === text ? { updatedAt } : { updatedAt, unseenText: stored.text };
        }
        const updatedAt = Math.max(nextTime(), stored.updatedAt + 1);
        db.run(
          'insert or replace into drafts (userID, conversationID, text, updatedAt) values (?, ?, ?, ?)',
          userID,
          conversationID,
          text,
          updatedAt,
        );
        const upload = [userID, conversationID, session.deviceID, requestID, updatedAt];
        db.run('insert or replace into draftUploads values (?, ?, ?, ?, ?)', ...upload);
        const draft = { conversationID, text, hasDraft: text !== '', updatedAt, truncated: false };
        // To all: another tab shares the session. Who wrote it knows it by its time.
        im.signal([userID], { customType: CUSTOM_MESSAGE_TYPE.DraftUpdate, ...draft });
        return { updatedAt };
      });
    },
    { budget: [[10, 1000, 21102]], anyLength: true },
  );

  /** `openRequestID`: of a `set_draft` whose answer got lost; `arrivedAt` says that it was done. */
  user(
    '/conversation/get_draft',
    z.object({ conversationID: conversationField, openRequestID: z.string().optional() }),
    ({ conversationID, openRequestID = '' }, { userID, session }) => ({
      ...(findDraft(userID, conversationID) ?? { text: '', updatedAt: 0 }),
      serverTime: nextTime(),
      ...db.get<{ arrivedAt: number }>(
        `select updatedAt arrivedAt from draftUploads
         where userID = ? and conversationID = ? and deviceID = ? and requestID = ?`,
        ...[userID, conversationID, session.deviceID, openRequestID],
      ),
    }),
  );

  user(
    '/conversation/list_drafts',
    z.object({ conversationIDs: z.array(conversationField).default([]) }),
    ({ conversationIDs }, { userID }) => {
      if (conversationIDs.length > IDS_MAX) throw new Refusal(21104, 'Too many conversations at once');
      const all = db.all<Draft & { conversationID: string }>(
        "select conversationID, text, updatedAt from drafts where userID = ? and text <> ''",
        userID,
      );
      const wanted = new Set(conversationIDs);
      const drafts = wanted.size === 0 ? all : all.filter((draft) => wanted.has(draft.conversationID));
      return { drafts, serverTime: nextTime() };
    },
  );
}
