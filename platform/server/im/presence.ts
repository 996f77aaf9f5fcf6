/*
 * Works out on which platforms a user is online and tells permitted watchers when that changes. A
 * status is computed afresh from the connected devices and the places reported away. Arriving,
 * leaving and going away pass through one helper, which compares the status before and after and
 * sends an event only if they differ. An event needs both a watch list that names the person and a
 * device that follows them.
 */
import type { UserStatus } from '@platform/wire';
import type { Device } from './devices';
import type { Im } from './im';

export interface Presence {
  statusOf(userID: string): UserStatus;
  /** Whose presence a user may follow; replaces the list. */
  watch(userID: string, targets: string[]): void;
  setAway(userID: string, platformID: number, away: boolean): void;
  follow(device: Device, userIDs: string[]): UserStatus[];
  arrived(device: Device): void;
  left(device: Device): void;
}

/** Online = connected on some platform and not reported away there. */
export function createPresence(im: Im): Presence {
  const allowed = new Map<string, Set<string>>();
  const away = new Set<string>();
  const placeOf = (userID: string, platformID: number) => `${userID} ${platformID}`;

  /** Whoever is no operator any more sees nothing more, also on connections that are open. */
  const maySee = (watcherID: string, userID: string) =>
    allowed.get(watcherID)?.has(userID) === true && im.host.isAdmin(watcherID);

  const statusOf = (userID: string): UserStatus => {
    // Several devices on one platform count once: devices on 1, 1 and 2, with 2 away, give
    // platformIDs [1] and status 1.
    const connected = new Set([...im.devices.of(userID)].map(({ platformID }) => platformID));
    const platformIDs = [...connected].filter((platformID) => !away.has(placeOf(userID, platformID)));
    return { userID, status: platformIDs.length > 0 ? 1 : 0, platformIDs };
  };

  const changing = (userID: string, change: () => void) => {
    // The change has to happen inside the callback: made earlier, it would already be part of
    // `before`, and nobody would be told.
    const before = statusOf(userID).platformIDs.join();
    change();
    const status = statusOf(userID);
    if (status.platformIDs.join() === before) return;
    for (const watcherID of allowed.keys()) {
      if (!maySee(watcherID, userID)) continue;
      for (const device of im.devices.of(watcherID)) {
        if (device.follows.has(userID)) device.send(JSON.stringify({ t: 'ev', k: 'OnUserStatusChanged', d: status }));
      }
    }
  };

  return {
    statusOf,
    watch(userID, targets) {
      if (targets.length > 0) allowed.set(userID, new Set(targets));
      else allowed.delete(userID);
    },
    setAway(userID, platformID, isAway) {
      const place = placeOf(userID, platformID);
      changing(userID, () => (isAway ? away.add(place) : away.delete(place)));
    },
    follow(device, userIDs) {
      // IDs the user may not see are left out without an error.
      const accepted = userIDs.filter((userID) => maySee(device.userID, userID));
      for (const userID of accepted) device.follows.add(userID);
      return accepted.map(statusOf);
    },
    arrived(device) {
      changing(device.userID, () => {
        away.delete(placeOf(device.userID, device.platformID));
        im.devices.add(device);
      });
    },
    left(device) {
      // An away mark may outlast the connection; it hides nothing, as the status starts from
      // connected platforms, and the next arrival clears it.
      changing(device.userID, () => im.devices.remove(device));
    },
  };
}
