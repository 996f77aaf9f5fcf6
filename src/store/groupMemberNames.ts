import { create } from 'zustand';
import { describeError, diagLog } from '@/diagnostics/diagLog';
import { IMSDK } from '@/im/imsdk';
import type { ImGroupMember } from '@/im/types';
import { isInGroup } from './useMembershipStore';
import { useUserStore } from './useUserStore';

/** What a member is called and looks like in one group; `empty` when there is nothing of the kind. */
interface GroupMemberName {
  name: string;
  face: string;
  at: number;
  empty: boolean;
}

interface FetchedMember {
  userID: string;
  nickname?: string;
  faceURL?: string;
}

interface GroupMemberNamesOptions {
  fetchMembers(groupID: string, userIDs: string[]): Promise<FetchedMember[]>;
  onChange(): void;
  log(text: string): void;
}

const CAPACITY = 2000;
const BATCH_WINDOW_MS = 200;
const EMPTY_TTL_MS = 5 * 60_000;
const MAX_ATTEMPTS = 5;
const INITIAL_BACKOFF_MS = 1000;
const MAX_BACKOFF_MS = 30_000;
const COOLDOWN_MS = 10 * 60_000;
const SEPARATOR = '\u0001';

const keyOf = (groupID: string, userID: string) => groupID + SEPARATOR + userID;

/** Asks for the names that screens want in one call per group, and leaves alone the groups that never answer. */
export class GroupMemberNames {
  /** least recently used first */
  private entries = new Map<string, GroupMemberName>();
  private pending = new Set<string>();
  private inflight = new Set<string>();
  private failures = new Map<string, { count: number; nextAt: number; blockedUntil: number }>();
  private generation = 0;
  private timerArmed = false;
  private readonly options: GroupMemberNamesOptions;

  constructor(options: GroupMemberNamesOptions) {
    this.options = options;
  }

  get size(): number {
    return this.entries.size;
  }

  get(groupID: string, userID: string): GroupMemberName | undefined {
    if (!groupID || !userID) return undefined;
    const key = keyOf(groupID, userID);
    const entry = this.entries.get(key);
    if (!entry || (entry.empty && Date.now() - entry.at >= EMPTY_TTL_MS)) return undefined;
    this.entries.delete(key);
    this.entries.set(key, entry);
    return entry;
  }

  ensure(groupID: string, userID: string): void {
    if (!groupID || !userID || this.get(groupID, userID)) return;
    const key = keyOf(groupID, userID);
    const failure = this.failures.get(groupID);
    const now = Date.now();
    if (this.pending.has(key) || this.inflight.has(key) || (failure && failure.blockedUntil > now)) return;
    this.pending.add(key);
    this.arm(failure && failure.nextAt > now ? failure.nextAt - now : BATCH_WINDOW_MS);
  }

  /** Takes over a member's record that came by itself, for a name that screens already show. */
  update(member: FetchedMember & { groupID: string }): void {
    if (this.entries.has(keyOf(member.groupID, member.userID))) this.store(member.groupID, [member.userID], [member]);
  }

  clear(): void {
    this.generation += 1;
    this.entries.clear();
    this.pending.clear();
    this.inflight.clear();
    this.failures.clear();
  }

  private arm(delay: number): void {
    if (this.timerArmed) return;
    this.timerArmed = true;
    setTimeout(() => {
      this.timerArmed = false;
      this.flush();
    }, delay);
  }

  private flush(): void {
    const now = Date.now();
    const batches = new Map<string, string[]>();
    let shortestWait = Number.POSITIVE_INFINITY;
    for (const key of [...this.pending]) {
      const [groupID = '', userID = ''] = key.split(SEPARATOR);
      const wait = (this.failures.get(groupID)?.nextAt ?? 0) - now;
      if (wait > 0) {
        shortestWait = Math.min(shortestWait, wait);
        continue;
      }
      this.pending.delete(key);
      this.inflight.add(key);
      batches.set(groupID, [...(batches.get(groupID) ?? []), userID]);
    }
    if (Number.isFinite(shortestWait)) this.arm(Math.max(shortestWait, 1));
    for (const [groupID, userIDs] of batches) void this.fetch(groupID, userIDs);
  }

  private async fetch(groupID: string, userIDs: string[]): Promise<void> {
    const { generation } = this;
    try {
      const members = await this.options.fetchMembers(groupID, userIDs);
      if (generation === this.generation) this.store(groupID, userIDs, members);
    } catch (error) {
      if (generation === this.generation) this.noteFailure(groupID, userIDs, error);
    }
  }

  private store(groupID: string, userIDs: string[], members: FetchedMember[]): void {
    const byID = new Map(members.map((member) => [member.userID, member]));
    const at = Date.now();
    for (const userID of userIDs) {
      const key = keyOf(groupID, userID);
      const { nickname: name = '', faceURL: face = '' } = byID.get(userID) ?? {};
      this.inflight.delete(key);
      this.entries.delete(key);
      this.entries.set(key, { name, face, at, empty: !name && !face });
    }
    for (const key of this.entries.keys()) {
      if (this.entries.size <= CAPACITY) break;
      this.entries.delete(key);
    }
    this.failures.delete(groupID);
    this.options.onChange();
  }

  private noteFailure(groupID: string, userIDs: string[], error: unknown): void {
    const keys = userIDs.map((userID) => keyOf(groupID, userID));
    for (const key of keys) this.inflight.delete(key);
    const now = Date.now();
    const count = (this.failures.get(groupID)?.count ?? 0) + 1;
    if (count >= MAX_ATTEMPTS) {
      this.failures.set(groupID, { count: 0, nextAt: now, blockedUntil: now + COOLDOWN_MS });
      this.options.log(`GroupMemberNames: group ${groupID} 连续失败 ${count} 次，停止重试`);
      return;
    }
    const backoff = Math.min(INITIAL_BACKOFF_MS * 2 ** (count - 1), MAX_BACKOFF_MS);
    this.failures.set(groupID, { count, nextAt: now + backoff, blockedUntil: 0 });
    for (const key of keys) this.pending.add(key);
    this.options.log(
      `GroupMemberNames: group ${groupID} 第 ${count} 次失败，${backoff}ms 后重试: ${describeError(error)}`,
    );
    this.arm(backoff);
  }
}

/** Screens that show names of this cache draw again when the number changes. */
export const useGroupMemberNamesVersion = create<{ version: number }>()(() => ({ version: 0 }));

const raiseVersion = () => useGroupMemberNamesVersion.setState(({ version }) => ({ version: version + 1 }));

const groupMemberNames = new GroupMemberNames({
  fetchMembers: async (groupID, userIDList) =>
    (await IMSDK.getSpecifiedGroupMembersInfo({ groupID, userIDList })).data ?? [],
  onChange: raiseVersion,
  log: (text) => diagLog(text, 'warn'),
});

export const getGroupMemberName = (groupID: string, userID: string) => groupMemberNames.get(groupID, userID);

/** Only in groups that the user is in: peers can write any ID into a message, and the server counts unknown ones. */
export function ensureGroupMemberName(groupID: string, userID: string): void {
  if (isInGroup(groupID)) groupMemberNames.ensure(groupID, userID);
}

export const updateGroupMemberName = (member: ImGroupMember) => groupMemberNames.update(member);

useUserStore.subscribe(({ selfInfo }, before) => {
  if (selfInfo.userID === before.selfInfo.userID) return;
  groupMemberNames.clear();
  raiseVersion();
});
