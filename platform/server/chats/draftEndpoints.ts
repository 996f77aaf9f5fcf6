import type { Endpoints } from '@platform/server/http/endpoints';
import { notAllowed, Refusal } from '@platform/server/http/refusal';
import type { Platform } from '@platform/server/platform';
import { z } from 'zod';
import { isLongerThan } from '@/format/graphemes';
import { CUSTOM_MESSAGE_TYPE } from '@/messages/customTypes';

const DRAFT_MAX_GRAPHEMES = 4000;
const IDS_MAX = 1000;

export const draftTables = `
  create table if not exists drafts (
    userID text not null, conversationID text not null, text text not null, updatedAt integer not null,
    primary key (userID, conversationID)
  ) strict;
`;

const conversationField = z.string().min(1).max(200);

export function addDraftEndpoints({ db, im }: Platform, { user }: Endpoints) {
  user(
    '/conversation/set_draft',
    z.object({ conversationID: conversationField, text: z.string() }),
    ({ conversationID, text }, { userID }) => {
      if (isLongerThan(text, DRAFT_MAX_GRAPHEMES)) throw new Refusal(21101, 'The draft is too long');
      // clearing always works, or the draft of a chat that was left would stay for good
      if (text && !im.takesPart(userID, conversationID)) throw notAllowed('Not a conversation of yours');
      const updatedAt = Date.now();
      db.transact(() => {
        db.run(
          'insert or replace into drafts (userID, conversationID, text, updatedAt) values (?, ?, ?, ?)',
          userID,
          conversationID,
          text,
          updatedAt,
        );
        const draft = { conversationID, text, hasDraft: text !== '', updatedAt, truncated: false };
        // To all: another tab shares the session. Who wrote it knows it by its time.
        im.signal([userID], { customType: CUSTOM_MESSAGE_TYPE.DraftUpdate, ...draft });
      });
      return { updatedAt };
    },
    { budget: [[10, 1000, 21102]], anyLength: true },
  );

  user('/conversation/get_draft', z.object({ conversationID: conversationField }), ({ conversationID }, { userID }) => {
    const draft = db.get<{ text: string; updatedAt: number }>(
      'select text, updatedAt from drafts where userID = ? and conversationID = ?',
      userID,
      conversationID,
    );
    return { ...(draft ?? { text: '', updatedAt: 0 }), serverTime: Date.now() };
  });

  user(
    '/conversation/list_drafts',
    z.object({ conversationIDs: z.array(conversationField).default([]) }),
    ({ conversationIDs }, { userID }) => {
      if (conversationIDs.length > IDS_MAX) throw new Refusal(21104, 'Too many conversations at once');
      const all = db.all<{ conversationID: string; text: string }>(
        "select conversationID, text from drafts where userID = ? and text <> ''",
        userID,
      );
      const wanted = new Set(conversationIDs);
      const drafts = wanted.size === 0 ? all : all.filter((draft) => wanted.has(draft.conversationID));
      return { drafts, serverTime: Date.now() };
    },
  );
}
