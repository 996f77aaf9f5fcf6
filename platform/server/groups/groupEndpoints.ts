/*
 * Registers the calls by which signed-in users read and change a group's settings, use its invite
 * link and dismiss it. Calls that name a group check the caller's role first and throw a `Refusal`
 * before anything is stored or sent. Calls that carry a link token go through `groupBehind`
 * instead, so resolving and joining judge a link by the same rules.
 */
import { type Budget, TOO_FREQUENT } from '@platform/server/http/budgets';
import type { Endpoints } from '@platform/server/http/endpoints';
import { Refusal } from '@platform/server/http/refusal';
import type { Platform } from '@platform/server/platform';
import { z } from 'zod';
import { GROUP_STATUS, ROLE_LEVEL } from '@/im/types';
import { behindInviteLink, disallowsLeave, enableInviteLink, extrasOf, type GroupExtras } from './groupExtras';

const groupBody = z.object({ groupID: z.string().max(64) });
const linkBody = z.object({ token: z.string().max(128) });
const peopleBody = z.object({ userIDs: z.array(z.string().max(64)).max(10_000) });
/** a look at thousands of people */
const PEOPLE_BUDGET: Budget = [[20, 10_000, TOO_FREQUENT]];

export function addGroupEndpoints({ db, im }: Platform, { user }: Endpoints) {
  const requireManager = (groupID: string, userID: string, errCode: number) => {
    // Levels are compared by order, so the owner passes as well, and somebody outside the group,
    // whose role is 0, does not.
    if (im.roleOf(groupID, userID) < ROLE_LEVEL.admin)
      throw new Refusal(errCode, 'Only for the owner and admins of the group');
  };

  const linkOf = ({ linkToken, linkEnabled }: GroupExtras) => ({ token: linkToken, enabled: linkEnabled === 1 });

  const groupBehind = (token: string, userID: string) => {
    const extras = behindInviteLink(db, token);
    const group = extras && im.group(extras.groupID);
    // An unknown token, a link that is off and a dismissed group get the same answer, so the
    // caller cannot tell them apart.
    if (!group || group.status === GROUP_STATUS.dismissed) throw new Refusal(20501, 'This link leads nowhere');
    return {
      groupID: extras.groupID,
      alreadyMember: im.roleOf(extras.groupID, userID) > 0,
      joinable: group.needVerification === 0 && !im.wasRemoved(extras.groupID, userID),
    };
  };

  user('/group/extra/get', groupBody, ({ groupID }, { userID }) => {
    if (im.roleOf(groupID, userID) === 0) throw new Refusal(20701, 'Only for members');
    return { disallowLeave: disallowsLeave(db, groupID) };
  });

  user(
    '/group/extra/set',
    groupBody.extend({ disallowLeave: z.boolean() }),
    ({ groupID, disallowLeave }, { userID }) => {
      requireManager(groupID, userID, 20702);
      // Called for its side effect: without a row for the group the update below would change
      // nothing.
      extrasOf(db, groupID);
      db.run('update groupExtras set disallowLeave = ? where groupID = ?', disallowLeave ? 1 : 0, groupID);
      im.business(im.membersOf(groupID), 'vrel.group.leaving', { groupID, disallowLeave });
    },
  );

  user(
    '/group/invite/check',
    peopleBody,
    ({ userIDs }, { userID }) => {
      // one question for all, or thousands of strangers' IDs would hold up the server
      const friends = new Set(im.mutualFriendsOf(userID));
      const isReached = (id: string) => friends.has(id) && im.mayReach(userID, id) === 0;
      // Names each ID once: for a, a, b where only b is a friend within reach, the answer is a.
      return { outOfReach: [...new Set(userIDs)].filter((id) => !isReached(id)) };
    },
    { budget: PEOPLE_BUDGET },
  );

  user('/group/invite_link/get', groupBody, ({ groupID }, { userID }) => {
    requireManager(groupID, userID, 1002);
    return linkOf(extrasOf(db, groupID));
  });

  user('/group/invite_link/enable', groupBody, ({ groupID }, { userID }) => {
    requireManager(groupID, userID, 1002);
    return linkOf(enableInviteLink(db, groupID));
  });

  user('/group/invite_link/resolve', linkBody, ({ token }, { userID }) => groupBehind(token, userID));

  user('/group/invite_link/join', linkBody, ({ token }, { userID }) => {
    // Judged anew, since the group or its link may have changed after the app resolved the token.
    const { groupID, alreadyMember, joinable } = groupBehind(token, userID);
    // Comes before the check of `joinable`, so that joining twice succeeds even in a group that
    // needs approval.
    if (alreadyMember) return { groupID, alreadyMember };
    if (!joinable) throw new Refusal(20502, 'Joining this group needs approval');
    im.addMember(groupID, userID);
    return { groupID, alreadyMember };
  });

  user('/group/dismiss_completely', groupBody, ({ groupID }, { userID }) => {
    if (im.roleOf(groupID, userID) !== ROLE_LEVEL.owner) throw new Refusal(20704, 'Only for the owner of the group');
    // Deleting the group's settings and pins is left to `forgetGroup`, which the IM side reaches
    // through `groupDismissed`.
    im.dismiss(groupID);
  });
}
