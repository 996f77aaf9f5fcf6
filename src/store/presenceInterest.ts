/** Which screen shows the users: an open profile counts before a chat, a chat before the lists. */
export type PresenceSource = 'profile' | 'chat' | 'list';

const PRESENCE_MAX_TARGETS = 100;
const HELD_MAX = 3000;

/** The users whose presence is followed, by the importance of the screen that shows them. */
export function collectPresenceTargets(interest: Readonly<Record<PresenceSource, readonly string[]>>): string[] {
  const wanted = [...interest.profile, ...interest.chat, ...interest.list].filter(Boolean);
  return [...new Set(wanted)].slice(0, PRESENCE_MAX_TARGETS);
}

interface PresenceInterestOptions {
  cap?: number;
  /** when a change is made known */
  schedule(publish: () => void): void;
  /** the held users, the one shown last first */
  onChange(ids: string[]): void;
}

/** Counts how many rows show each user, and tells when the set of shown users has changed. */
export function createPresenceInterest({ cap = HELD_MAX, schedule, onChange }: PresenceInterestOptions) {
  /** least recently acquired first */
  const held = new Map<string, number>();
  let published = '';
  let isScheduled = false;

  const current = () => [...held.keys()].reverse().slice(0, cap);
  const publish = () => {
    if (isScheduled) return;
    isScheduled = true;
    schedule(() => {
      isScheduled = false;
      const ids = current();
      const key = ids.join(',');
      if (key === published) return;
      published = key;
      onChange(ids);
    });
  };

  return {
    current,
    acquire(id: string): void {
      if (!id) return;
      const count = held.get(id) ?? 0;
      held.delete(id);
      held.set(id, count + 1);
      publish();
    },
    release(id: string): void {
      const count = held.get(id);
      if (count === undefined) return;
      if (count > 1) {
        held.set(id, count - 1);
        return;
      }
      held.delete(id);
      publish();
    },
    clear(): void {
      held.clear();
      publish();
    },
  };
}
