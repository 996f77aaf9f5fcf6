import type { Endpoints } from '@platform/server/http/endpoints';
import type { Platform } from '@platform/server/platform';
import { z } from 'zod';
import { balanceOf, billsOf, paymentOf } from './ledger';
import { walletLimits } from './limits';
import { grabPacket, packetDetail, packetStates, sendPacket } from './packets';
import { keyField, packetContent, packetFields, transferContent, transferFields } from './paymentContent';
import { pay } from './payPins';
import { LIST_BUDGET, pageFields, payerFields, WALLET_BUDGET } from './requestFields';
import { requirePayee, transfer, transferRecords } from './transfers';

const idsOf = (max: number) => z.array(z.string().max(64)).max(max);
const packetBody = z.object({ packetID: z.string().max(64) });

/** The balance, its bills, and money in chats. */
export function addWalletEndpoints(platform: Platform, { user }: Endpoints) {
  const { db } = platform;
  const budget = WALLET_BUDGET;

  user(
    '/wallet/balance',
    z.object({}),
    (_, { userID }) => {
      const { available, frozen } = balanceOf(db, userID);
      return { availableCents: available, frozenCents: frozen };
    },
    { budget },
  );

  user('/wallet/config', z.object({}), () => walletLimits(db), { budget });

  user(
    '/wallet/transactions',
    z.object(pageFields),
    ({ pageNumber, showNumber }, { userID }) => billsOf(db, userID, pageNumber, showNumber),
    { budget: LIST_BUDGET },
  );

  user(
    '/wallet/payee/check',
    z.object({ toUserID: z.string().max(64) }),
    ({ toUserID }, { userID }) => requirePayee(platform, userID, toUserID),
    { budget },
  );

  user(
    '/wallet/payment',
    z.object({ idempotencyKey: keyField }),
    ({ idempotencyKey }, { userID }) => ({ payment: paymentOf(db, userID, idempotencyKey) }),
    { budget },
  );

  user(
    '/wallet/transfer',
    z.object({ ...transferFields, ...payerFields, remark: z.string().max(1000) }),
    (body, { userID }) => {
      const { replayed, paidAt } = pay(platform, { userID, ...body }, transferContent(body), () =>
        transfer(platform, userID, body),
      );
      return { replayed, paidAt };
    },
    { budget },
  );

  user(
    '/wallet/transfer/states',
    z.object({ transferIDs: idsOf(50) }),
    ({ transferIDs }, { userID }) => ({ states: transferRecords(db, userID, transferIDs) }),
    { budget },
  );

  user(
    '/wallet/packet/send',
    z.object({ ...packetFields, ...payerFields, blessing: z.string().max(1000) }),
    (body, { userID }) => {
      const { replayed, paidAt } = pay(platform, { userID, ...body }, packetContent(body), () =>
        sendPacket(platform, userID, body),
      );
      return { replayed, paidAt };
    },
    { budget },
  );

  user('/wallet/packet/grab', packetBody, ({ packetID }, { userID }) => grabPacket(platform, userID, packetID), {
    budget,
  });

  user(
    '/wallet/packet/states',
    z.object({ packetIDs: idsOf(50) }),
    ({ packetIDs }, { userID }) => ({ states: packetStates(platform, userID, packetIDs) }),
    { budget },
  );

  user('/wallet/packet/detail', packetBody, ({ packetID }, { userID }) => packetDetail(platform, userID, packetID), {
    budget,
  });
}
