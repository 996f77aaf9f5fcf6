import { tMobile } from '@/i18n/i18n';
import { showFormSheet, showToast } from '@/ui/feedback';
import { type PaySpec, type PinOutcome, PinSheet } from './PinSheet';
import { classifyPayError, openPayPwdFlow, readPayPwdStatus } from './payPassword';

/** In place of a result: the person gave up before anything was paid. */
export const payCancelled: unique symbol = Symbol('payCancelled');

/** Takes what closes the PIN sheet: it stays, busy, until the payment has its result. */
type OnPaying = (closeSheet: () => void) => void;

function askPayPin(spec: PaySpec, initialLockedSec: number, onPaying: OnPaying): Promise<PinOutcome | null> {
  return new Promise((resolve) => {
    const settle = (outcome: PinOutcome | null) => {
      resolve(outcome);
      if (outcome?.outcome !== 'ticket') return sheet.close();
      sheet.setBusy(true);
      onPaying(sheet.close);
    };
    const sheet = showFormSheet({
      ariaLabel: spec.title,
      content: <PinSheet spec={spec} initialLockedSec={initialLockedSec} onSettle={settle} />,
      onClose: () => resolve(null),
    });
    if (!sheet.opened) resolve(null);
  });
}

async function readStatusOrToast() {
  try {
    return await readPayPwdStatus();
  } catch (error) {
    console.warn('[paypwd] status failed', error);
    showToast(tMobile('payPwdStatusFailed'), 'error');
    return null;
  }
}

/** By way of setting or resetting the PIN where that is needed. */
async function obtainPayTicket(spec: PaySpec, onPaying: OnPaying): Promise<string | null> {
  let status = await readStatusOrToast();
  while (status) {
    if (!status.isSet) {
      if (!(await openPayPwdFlow('setup', { successToast: false }))) return null;
      status = await readStatusOrToast();
      continue;
    }
    const answer = await askPayPin(spec, status.locked ? Math.max(1, status.retryAfterSec) : 0, onPaying);
    if (!answer) return null;
    if (answer.outcome === 'ticket') return answer.ticket;
    if (answer.outcome === 'notSet') {
      status = { ...status, isSet: false };
    } else {
      if (!(await openPayPwdFlow('reset', { successToast: false }))) return null;
      status = await readStatusOrToast();
    }
  }
  return null;
}

/** Runs a payment with a ticket; a ticket that does not hold any more is asked for once again. */
export async function runWithPayTicket<Result>(
  obtainTicket: () => Promise<string | null>,
  operation: (payTicket: string) => Promise<Result>,
): Promise<Result | typeof payCancelled> {
  for (let attempt = 0; ; attempt += 1) {
    const ticket = await obtainTicket();
    if (!ticket) return payCancelled;
    try {
      return await operation(ticket);
    } catch (error) {
      const { kind } = classifyPayError(error);
      if (attempt > 0 || (kind !== 'ticketInvalid' && kind !== 'notSet')) throw error;
    }
  }
}

/** The one way in which money leaves the wallet: asks for the PIN, then runs the payment with its ticket. */
export function runPayAuthorized<Result>(spec: PaySpec, operation: (payTicket: string) => Promise<Result>) {
  let closeSheet = () => {};
  const obtainTicket = () =>
    obtainPayTicket(spec, (close) => {
      closeSheet = close;
    });
  return runWithPayTicket(obtainTicket, (payTicket) => operation(payTicket).finally(() => closeSheet()));
}
