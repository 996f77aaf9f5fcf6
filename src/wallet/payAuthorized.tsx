import { raceWithDefault } from '@/base/timers';
import { tMobile } from '@/i18n/i18n';
import { noteTopPage } from '@/mobile/shell/frame/useNavStore';
import { showFormSheet, showToast } from '@/ui/feedback';
import { type PaySpec, type PinOutcome, PinSheet, type PinSheetProps } from './PinSheet';
import { classifyPayError, openPayPwdFlow, type PayPwdStatus, readPayPwdStatus } from './payPassword';

/** In place of a result: the person gave up before anything was paid. */
export const payCancelled: unique symbol = Symbol('payCancelled');

/** Takes what closes the PIN sheet: it stays, busy, until the payment has its result. */
type OnPaying = (closeSheet: () => void) => void;

/** After this time the sheet opens without knowing whether there is a PIN. */
const STATUS_WAIT_MS = 300;

function askPayPin(props: Omit<PinSheetProps, 'onSettle'>, onPaying: OnPaying): Promise<PinOutcome | null> {
  return new Promise((resolve) => {
    const settle = (outcome: PinOutcome | null) => {
      resolve(outcome);
      if (outcome?.outcome !== 'ticket') return sheet.close();
      sheet.setBusy(true);
      onPaying(sheet.close);
    };
    const sheet = showFormSheet({
      ariaLabel: props.spec.title,
      content: <PinSheet {...props} onSettle={settle} />,
      onClose: () => resolve(null),
    });
    if (!sheet.opened) resolve(null);
  });
}

/** By way of setting or resetting the PIN where that is needed. */
async function obtainPayTicket(spec: PaySpec, onPaying: OnPaying): Promise<string | null> {
  const isStillOnTop = noteTopPage();
  for (;;) {
    const loading = readPayPwdStatus();
    let status: PayPwdStatus | undefined;
    try {
      status = await raceWithDefault(loading, STATUS_WAIT_MS, undefined);
    } catch (error) {
      console.warn('[paypwd] status failed', error);
      showToast(tMobile('payPwdStatusFailed'), 'error');
      return null;
    }
    if (!isStillOnTop()) return null;
    const answer: PinOutcome | null =
      status?.isSet === false ? { outcome: 'notSet' } : await askPayPin({ spec, status, loading }, onPaying);
    if (!answer) return null;
    if (answer.outcome === 'ticket') return answer.ticket;
    const mode = answer.outcome === 'notSet' ? 'setup' : 'reset';
    if (!(await openPayPwdFlow(mode, { successToast: false }))) return null;
  }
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
