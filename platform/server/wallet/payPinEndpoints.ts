/*
 * Registers the endpoints through which a user asks for, sets, resets, changes and verifies the
 * payment PIN. Setting and resetting are proved with the login password, changing and verifying
 * with the PIN itself by way of requirePin. The handlers that store a PIN await its hash first and
 * the proof last, so that nothing slow lies between the proof and storePin. Verifying stores no
 * PIN: it answers with a ticket bound to one payment, which pay in payPins.ts spends later.
 */
import { passwordField } from '@platform/server/account/accountEndpoints';
import { requireSettledDevice } from '@platform/server/account/devices';
import { LOGIN_GUARD } from '@platform/server/account/failures';
import { requireOwnPassword } from '@platform/server/account/passwords';
import { hashSecret } from '@platform/server/account/secrets';
import type { Session } from '@platform/server/account/sessions';
import type { Endpoints } from '@platform/server/http/endpoints';
import { Refusal } from '@platform/server/http/refusal';
import type { Platform } from '@platform/server/platform';
import { z } from 'zod';
import { bindingBody, contentOf } from './paymentContent';
import { issueTicket, payPinStatus, requireNoPin, requirePin, requireStrongPin, storePin } from './payPins';
import { WALLET_BUDGET } from './requestFields';

const pinField = z.string().regex(/^\d{6}$/);

export function addPayPinEndpoints(platform: Platform, { user }: Endpoints) {
  const { db } = platform;
  const budget = WALLET_BUDGET;

  // Only the refusal that carries the code of LOGIN_GUARD is turned into 20254, with its message
  // and data kept. Other errors pass through as they are, so a wrong login password still answers
  // 20001.
  const requireLogin = async (session: Session, password: string) => {
    try {
      await requireOwnPassword(db, session, password);
    } catch (error) {
      if (!(error instanceof Refusal) || error.errCode !== LOGIN_GUARD.errCode) throw error;
      throw new Refusal(20254, error.message, error.data);
    }
  };

  user('/wallet/paypwd/status', z.object({}), (_, { userID }) => payPinStatus(platform, userID), { budget });

  user(
    '/wallet/paypwd/login',
    z.object({ loginPassword: passwordField }),
    async ({ loginPassword }, { session }) => {
      requireSettledDevice(db, session);
      await requireLogin(session, loginPassword);
    },
    { budget },
  );

  user(
    '/wallet/paypwd/set',
    z.object({ loginPassword: passwordField, password: pinField }),
    async ({ loginPassword, password }, { userID, session }) => {
      requireNoPin(db, userID);
      requireSettledDevice(db, session);
      requireStrongPin(password);
      const hash = await hashSecret(password);
      await requireLogin(session, loginPassword);
      // Asked a second time because two requests may both pass the first check while their hashes
      // are awaited. Without it the later one would replace the PIN just set, since storePin
      // overwrites.
      requireNoPin(db, userID);
      storePin(platform, userID, hash);
    },
    { budget },
  );

  user(
    '/wallet/paypwd/reset',
    z.object({ loginPassword: passwordField, newPassword: pinField }),
    async ({ loginPassword, newPassword }, { userID, session }) => {
      requireSettledDevice(db, session);
      requireStrongPin(newPassword);
      const hash = await hashSecret(newPassword);
      await requireLogin(session, loginPassword);
      storePin(platform, userID, hash);
    },
    { budget },
  );

  user(
    '/wallet/paypwd/change',
    z.object({ oldPassword: pinField, newPassword: pinField }),
    async ({ oldPassword, newPassword }, { userID, session }) => {
      requireStrongPin(newPassword);
      const hash = await hashSecret(newPassword);
      await requirePin(platform, session, oldPassword);
      storePin(platform, userID, hash);
    },
    { budget },
  );

  user(
    '/wallet/paypwd/verify',
    z.intersection(bindingBody, z.object({ password: pinField })),
    async ({ password, ...binding }, { userID, session }) => {
      await requirePin(platform, session, password);
      // What is left of the body without the PIN becomes the binding, so the ticket fits only this
      // key and this content, such as 1234 cents to one user.
      return { payTicket: issueTicket(platform, userID, binding.idempotencyKey, contentOf(binding)) };
    },
    { budget },
  );
}
