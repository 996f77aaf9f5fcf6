/*
 * Shows profiles, finds a person by account or ID, and stores what people change of themselves.
 * Readers get the public view of others and a fuller one of themselves. An update checks its input
 * first, then writes the row and announces the result within one transaction, so the devices hear
 * of it after the commit.
 */
import { countUnknownUsers, findUser, findUsers, type UserRow } from '@platform/server/account/users';
import { TOO_FREQUENT } from '@platform/server/http/budgets';
import type { Endpoints } from '@platform/server/http/endpoints';
import { badRequest, Refusal } from '@platform/server/http/refusal';
import { nicknameField } from '@platform/server/names';
import { ownObjectPath } from '@platform/server/objects/objectStore';
import type { Platform } from '@platform/server/platform';
import { z } from 'zod';
import { DAY_MS } from '@/base/durations';
import type { JsonRecord } from '@/base/records';
import { isLongerThan } from '@/format/graphemes';
import { currentStatus, publicProfile, publishPerson } from './publicProfile';

const SIGNATURE_MAX_GRAPHEMES = 60;
/** All friends and groups hear of a new name or picture. */
const UPDATE_BUDGET = [[60, 60_000, TOO_FREQUENT]] as const;
const flag = z.union([z.literal(0), z.literal(1)]);

/** What people change of their account. */
const profileChanges = z.strictObject({
  nickname: nicknameField.optional(),
  signature: z.string().max(2000).optional(),
  faceURL: z.string().max(1000).optional(),
  status: z.number().int().min(0).max(10).optional(),
  statusExpireAt: z.number().int().min(0).optional(),
  allowBeep: flag.optional(),
  allowVibration: flag.optional(),
});
/**
 * The update builds its column list from these names, so a field added to the schema needs a
 * column of the same name in `users`.
 */
const CHANGEABLE = profileChanges.keyof().options;

/**
 * The `satisfies` clause stops compilation when a changeable field is missing here, so people can
 * read back whatever they can change.
 */
const ownProfile = (user: UserRow) =>
  ({
    ...publicProfile(user),
    ...(user.role && { role: user.role }),
    areaCode: user.areaCode,
    phoneNumber: user.phoneNumber,
    allowBeep: user.allowBeep,
    allowVibration: user.allowVibration,
  }) satisfies JsonRecord & Record<(typeof CHANGEABLE)[number], unknown>;

export function addProfileEndpoints(platform: Platform, { user }: Endpoints) {
  const { budgets, db, im } = platform;

  user(
    '/user/find/full',
    z.object({ userIDs: z.array(z.string()) }),
    ({ userIDs }, { userID }) => {
      if (userIDs.length > 200) throw new Refusal(21004, 'Too many users at once');
      // Apps ask for whomever a message names: what somebody has made up there keeps its readers from no deed.
      const reader = `profiles ${userID}`;
      budgets.requireKnowing(reader);
      budgets.noteUnknown(reader, countUnknownUsers(db, userIDs));
      // Blocks and removals count in both directions; for such readers the profile shows no
      // status.
      const estranged = new Set(im.estrangedFrom(userID));
      return {
        users: findUsers(db, userIDs).map((row) =>
          row.userID === userID ? ownProfile(row) : publicProfile(row, estranged.has(row.userID)),
        ),
      };
    },
    { budget: [[20, 1000, 21005]] },
  );

  user(
    '/user/search/full',
    z.object({ keyword: z.string().trim().max(1000) }),
    ({ keyword }) => {
      // The keyword has to equal a whole account or user ID. Both comparisons share the one
      // argument, and two rows can come back when it is the account of one person and the ID of
      // another.
      const rows = db.all<UserRow>(
        `select * from users where (account = ?1 or userID = ?1) and state <> 'deleted' and kind = 'person'`,
        keyword,
      );
      return {
        users: rows.map(({ userID, nickname, faceURL, account }) => ({
          userID,
          nickname,
          faceURL,
          account: account ?? '',
        })),
      };
    },
    {
      budget: [
        [20, 60_000, 21001],
        [300, DAY_MS, 21002],
      ],
    },
  );

  user(
    '/user/update',
    profileChanges.extend({ userID: z.string().optional() }),
    ({ userID: named, ...changes }, { userID }) => {
      if (named !== undefined && named !== userID) throw badRequest("Somebody else's profile");
      const { nickname, signature, faceURL } = changes;
      if (signature !== undefined && isLongerThan(signature, SIGNATURE_MAX_GRAPHEMES)) throw badRequest('Too long');
      // An empty `faceURL` skips the storage check and stays empty, and since `??` below replaces
      // only null and undefined, it clears the picture. A missing one keeps the old picture.
      const face = faceURL && ownObjectPath(db, faceURL);
      if (faceURL && !face) throw badRequest('The picture is not on our storage');

      db.transact(() => {
        const before = findUser(db, userID);
        if (!before) throw badRequest('No such user');
        const after = {
          ...before,
          ...changes,
          nickname: nickname ?? before.nickname,
          faceURL: face ?? before.faceURL,
        };
        // a new status without an end lasts until it is changed
        if (changes.status !== undefined) after.statusExpireAt = changes.statusExpireAt ?? 0;
        // Every changeable column is written, those not sent with their old values. Columns and
        // values come from the same list, which keeps the placeholders in step.
        db.run(
          `update users set ${CHANGEABLE.map((field) => `${field} = ?`).join(', ')} where userID = ?`,
          ...CHANGEABLE.map((field) => after[field]),
          userID,
        );
        // Has to follow the update, because it reads the row anew to build what it sends.
        publishPerson(platform, userID);
        // Compares with the row as it was, so a mere change of name sends no status event. An end
        // that has already passed goes out as status 0.
        if (after.status !== before.status || after.statusExpireAt !== before.statusExpireAt) {
          const status = { userID, ...currentStatus(after), serverTime: Date.now() };
          im.business([userID, ...im.mutualFriendsOf(userID)], 'vrel.user.status_changed', status);
        }
      });
    },
    { budget: UPDATE_BUDGET },
  );
}
