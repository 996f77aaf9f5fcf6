import { type Budget, TOO_FREQUENT } from '@platform/server/http/budgets';
import type { Visitor } from '@platform/server/http/endpoints';
import type { Platform } from '@platform/server/platform';
import { createLanes } from '@/base/lane';
import { tokenHash } from './secrets';

/** For the endpoints of these calls, whose usual budget all who share an address would have together. */
export const COUNTED_AS_GUEST: Budget = [];

const GUEST_BUDGET: Budget = [[60, 60_000, TOO_FREQUENT]];
/** of all devices at one address that nobody knows yet */
const ADDRESS_BUDGET: Budget = [[300, 60_000, TOO_FREQUENT]];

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
 * known there has a budget and a turn apart from the others, so that a burst of one person keeps nobody out.
 */
export function createGuestCalls({ db, budgets }: Platform) {
  const inTurn = createLanes();
  return <Body extends GuestBody, Data>(answer: (body: Body, visitor: Visitor) => Data | Promise<Data>) =>
    (body: Body, visitor: Visitor): Promise<Data> => {
      const name = body.deviceID ?? body.challengeID ?? body.resetToken ?? '';
      const isKnown = db.get(KNOWN_GUESTS, name, tokenHash(name)) !== undefined;
      budgets.spend(`guest ${isKnown ? '' : visitor.ip} ${name}`, GUEST_BUDGET);
      if (!isKnown) budgets.spend(`guests of ${visitor.ip}`, ADDRESS_BUDGET);
      return inTurn(isKnown ? name : visitor.ip, () => answer(body, visitor));
    };
}
