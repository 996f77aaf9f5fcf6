/** One connection that has said hello. */
export interface Device {
  userID: string;
  sessionID: string;
  platformID: number;
  /** users whose presence it wants to hear about */
  follows: Set<string>;
  send(frame: string): void;
  bye(code: number, message: string): void;
}

export interface Devices {
  of(userID: string): ReadonlySet<Device>;
  all(): Iterable<Device>;
  add(device: Device): void;
  remove(device: Device): void;
}

/**
 * One shared answer for users without a connection, so that asking creates no entry in the map.
 */
const NONE: ReadonlySet<Device> = new Set();

export function createDevices(): Devices {
  const byUser = new Map<string, Set<Device>>();
  return {
    of: (userID) => byUser.get(userID) ?? NONE,
    *all() {
      for (const devices of byUser.values()) yield* devices;
    },
    add(device) {
      // Set.add returns the set itself, so a user's first device and later ones take the same
      // path; adding the same object twice leaves one entry.
      const devices = byUser.get(device.userID) ?? new Set();
      byUser.set(device.userID, devices.add(device));
    },
    remove(device) {
      const devices = byUser.get(device.userID);
      devices?.delete(device);
      // An emptied set is dropped, so the map holds only users with at least one device.
      if (devices?.size === 0) byUser.delete(device.userID);
    },
  };
}
