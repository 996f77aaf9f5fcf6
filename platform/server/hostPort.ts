/*
 * Builds the object through which the IM side asks about sessions, people, groups and files, and
 * reports messages and dismissals. Its members bind the shared `db` or `platform` and hand over to
 * the module that owns the matter. Lookups of a user, a link or a file that find no row answer
 * `false` or `null`.
 */
import { isActiveAccount } from './account/leaving';
import { imSession, markSeen } from './account/sessions';
import { findUser } from './account/users';
import { hearMessage } from './aiops/replies';
import { passesCallSignal } from './calls/calls';
import { forgetGroup } from './groups/forgetGroup';
import { behindInviteLink, disallowsLeave } from './groups/groupExtras';
import { holdObjects } from './objects/heldObjects';
import { objectOf } from './objects/objectStore';
import type { Platform } from './platform';
import type { HostPort } from './ports';
import type { PushKeys } from './push/pushKeys';
import { createPushSender } from './push/sendPush';

/** What the IM side may ask of the business side. */
export function createHostPort(platform: Platform, pushKeys: PushKeys): HostPort {
  const { db } = platform;
  return {
    session: (imToken) => imSession(db, imToken),
    seen: (sessionID) => markSeen(db, sessionID),
    allowsFriendRequests: (userID) => findUser(db, userID)?.allowAddFriend === 1,
    disallowLeave: (groupID) => disallowsLeave(db, groupID),
    // A link that is off gives `null` just as an unknown token does.
    groupBehind: (linkToken) => behindInviteLink(db, linkToken)?.groupID ?? null,
    // Takes the whole platform rather than `db`, because refunding the group's packets needs it.
    groupDismissed: (groupID) => forgetGroup(platform, groupID),
    isPerson: (userID) => findUser(db, userID)?.kind === 'person',
    isActive: (userID) => isActiveAccount(db, userID),
    isAdmin: (userID) => findUser(db, userID)?.role === 'admin',
    uploadedBy: (url) => objectOf(db, url)?.ownerID ?? null,
    holdFiles: (holder, text) => holdObjects(db, holder, text),
    passesCallSignal: (signal) => passesCallSignal(db, signal),
    stored: (message) => hearMessage(platform, message),
    push: createPushSender(platform, pushKeys),
  };
}
