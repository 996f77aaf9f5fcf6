import { type Budget, type Budgets, TOO_FREQUENT } from '@platform/server/http/budgets';
import type { Visitor } from '@platform/server/http/endpoints';
import { Refusal } from '@platform/server/http/refusal';
import type { Platform } from '@platform/server/platform';
import { createLanes } from '@/base/lane';
import { delay } from '@/base/timers';
import { tokenHash } from './secrets';

/** For the endpoints of these calls, whose usual budget all who share an address would have together. */
export const COUNTED_AS_GUEST: Budget = [];

const GUEST_BUDGET: Budget = [[60, 60_000, TOO_FREQUENT]];
/** So many guests whom nobody knows are let in at one address, within so many milliseconds; a few more may wait. */
const PACE = [10, 2000] as const;
const WAITING_MAX = 20;
/** Over all addresses: some minutes of a machine that asks without end. */
const REFUSED_MAX = 10_000;

interface Waiting {
  isBack: boolean;
  letIn(): Promise<void>;
  refuse(): void;
}

/**
 * Who came last goes first: after a burst everybody else at the address gets in at once. Before them goes whoever comes
 * back after a refusal, or a machine that asks without end would keep the others out for good.
 */
function createWaitingRooms(budgets: Budgets) {
  const rooms = new Map<string, Waiting[]>();
  const refused = new Set<string>();

  const noteRefused = (guest: string) => {
    refused.add(guest);
    const [oldest = ''] = refused;
    if (refused.size > REFUSED_MAX) refused.delete(oldest);
  };

  const serve = async (address: string, waiting: Waiting[]) => {
    while (waiting.length > 0) {
      const pause = budgets.waitFor(`guests of ${address}`, ...PACE);
      if (pause > 0) await delay(pause);
      else await waiting.pop()?.letIn();
    }
    rooms.delete(address);
  };

  return <T>(address: string, name: string, answer: () => T | Promise<T>): Promise<T> =>
    new Promise((resolve, reject) => {
      const waiting = rooms.get(address) ?? [];
      const guest = `${address} ${name}`;
      const isBack = refused.delete(guest);
      const firstBack = waiting.findIndex((other) => other.isBack);
      waiting.splice(isBack || firstBack < 0 ? waiting.length : firstBack, 0, {
        isBack,
        letIn: async () => {
          try {
            resolve(await answer());
          } catch (error) {
            reject(error);
          }
        },
        refuse: () => {
          noteRefused(guest);
          reject(new Refusal(TOO_FREQUENT, 'Too many requests'));
        },
      });
      if (waiting.length > WAITING_MAX) waiting.shift()?.refuse();
      if (rooms.has(address)) return;
      rooms.set(address, waiting);
      void serve(address, waiting);
    });
}

/** What guests are told apart by; each call has one of them. */
interface GuestBody {
  deviceID?: string;
  challengeID?: string;
  resetToken?: string;
}

const KNOWN_GUESTS = `
  select 1 from devices where deviceID = ?1
  union all select 1 from challenges where challengeID = ?1
  union all select 1 from resetTokens where tokenHash = ?2`;

/**
 * The ways in, which anybody may try and most of which take a slow hash. A whole office may share one address: who is
 * known there has a turn apart from the others, so that a burst of one person keeps nobody out.
 */
export function createGuestCalls({ db, budgets }: Platform) {
  const inTurn = createLanes();
  const inRoom = createWaitingRooms(budgets);
  return <Body extends GuestBody, Data>(answer: (body: Body, visitor: Visitor) => Data | Promise<Data>) =>
    (body: Body, visitor: Visitor): Promise<Data> => {
      const name = body.deviceID ?? body.challengeID ?? body.resetToken ?? '';
      const isKnown = db.get(KNOWN_GUESTS, name, tokenHash(name)) !== undefined;
      budgets.spend(`guest ${isKnown ? '' : visitor.ip} ${name}`, GUEST_BUDGET);
      const run = () => answer(body, visitor);
      return isKnown ? inTurn(name, run) : inRoom(visitor.ip, name, run);
    };
}
