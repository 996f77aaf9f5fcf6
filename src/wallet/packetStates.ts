import { useEffect } from 'react';
import { create } from 'zustand';
import { fieldsOf, parseRecord } from '@/base/records';
import { serverNow } from '@/base/serverClock';
import { readLocal, writeLocal } from '@/base/storage';
import { subscribeWalletSignal } from '@/im/session/businessSignals';
import { BatchFetcher } from '@/store/batchFetcher';
import { selfUserID, useSelfUserID } from '@/store/useUserStore';
import { useRedrawAt } from '@/ui/useRedrawAt';
import type { PacketCard } from './financeCard';
import { canPacketChange, describePacketCard, type KnownPacket, type PacketCardView } from './packetCards';
import { getRedPacketStates } from './walletApi';

const IDS_PER_REQUEST = 50;
const FRESH_MS = 30_000;

interface PacketStateStore {
  /** absent until the first card shows: by then it is known who has signed in */
  map?: Readonly<Record<string, KnownPacket>>;
  /** raised when everything shown should be asked for again */
  epoch: number;
  mark: (packetID: string, patch: KnownPacket) => void;
  ensureFresh: (packetID: string) => void;
  invalidate: () => void;
}

const storageKey = () => `vrel_packet_status_v1:${selfUserID()}` as const;

function storedStates(): Record<string, KnownPacket> {
  const stored = Object.entries(parseRecord(readLocal(storageKey())) ?? {});
  return Object.fromEntries(stored.map(([packetID, state]) => [packetID, fieldsOf(state)]));
}

const fetchedAt = new Map<string, number>();

/** The packets of all chats, as far as the server has told of them. */
export const usePacketStateStore = create<PacketStateStore>()((set, get) => ({
  epoch: 0,

  mark: (packetID, patch) => {
    const { map = storedStates() } = get();
    const before = map[packetID];
    const after = { ...before, ...patch };
    if (after.status === before?.status && Boolean(after.selfGrabbed) === Boolean(before?.selfGrabbed)) return;
    set({ map: { ...map, [packetID]: after } });
    writeLocal(storageKey(), JSON.stringify(get().map));
  },

  ensureFresh: (packetID) => {
    if (!get().map) set({ map: storedStates() });
    const { map = {} } = get();
    const now = Date.now();
    const isFresh = now - (fetchedAt.get(packetID) ?? Number.NEGATIVE_INFINITY) < FRESH_MS;
    if (packetID && !isFresh && canPacketChange(map[packetID])) fetcher.schedule(packetID);
  },

  invalidate: () => {
    fetchedAt.clear();
    set(({ epoch }) => ({ epoch: epoch + 1 }));
  },
}));

async function fetchStates(ids: string[]): Promise<void> {
  for (let start = 0; start < ids.length; start += IDS_PER_REQUEST) {
    const asked = ids.slice(start, start + IDS_PER_REQUEST);
    const states = (await getRedPacketStates(asked))?.states ?? [];
    for (const packetID of asked) fetchedAt.set(packetID, Date.now());
    for (const { packetID, status, selfGrabbed } of states) {
      if (packetID) usePacketStateStore.getState().mark(packetID, { status, selfGrabbed: selfGrabbed === true });
    }
  }
}

const fetcher = new BatchFetcher({ name: 'RedPacketStates', batchWindowMs: 300, fetch: fetchStates });

// a packet that somebody emptied, or that ran out, ends on every screen
subscribeWalletSignal(() => usePacketStateStore.getState().invalidate());

/** What a card shows now, for a tap on it. */
export function packetViewSnapshot(card: PacketCard): PacketCardView {
  return describePacketCard(card, usePacketStateStore.getState().map?.[card.packetID], selfUserID(), serverNow());
}

/** What a card shows; it changes by itself when the packet ends or runs out. */
export function usePacketView(card: PacketCard): PacketCardView {
  const { packetID, expireAt = 0 } = card;
  const selfID = useSelfUserID();
  const epoch = usePacketStateStore((state) => state.epoch);
  const known = usePacketStateStore((state) => state.map?.[packetID]);
  const view = describePacketCard(card, known, selfID, serverNow());
  useRedrawAt(view.status === 'open' ? expireAt : undefined);

  // biome-ignore lint/correctness/useExhaustiveDependencies: a new epoch means to ask again
  useEffect(() => {
    if (selfID) usePacketStateStore.getState().ensureFresh(packetID);
  }, [selfID, epoch, packetID]);

  return view;
}
