import { isAndroidShell } from '@/base/runtime';
import { raceWithDefault } from '@/base/timers';
import { tMobile } from '@/i18n/i18n';
import { showToast } from '@/ui/feedback';
import { checkPackageManually } from './appUpdate';

const ANSWER_WAIT_MS = 10_000;
const INSTALL_WAIT_MS = 6000;

const hasSettled = (worker: ServiceWorker) =>
  new Promise<void>((resolve) => {
    const check = () => {
      if (worker.state === 'installed' || worker.state === 'redundant') resolve();
    };
    worker.addEventListener('statechange', check);
    check();
  });

/** "ready": a newer build is there and starts with the next page. */
async function checkServiceWorkerUpdate(
  getRegistration: () => Promise<ServiceWorkerRegistration | undefined>,
  settleMs = INSTALL_WAIT_MS,
): Promise<'ready' | 'latest' | 'failed'> {
  try {
    const registration = await getRegistration();
    if (!registration) return 'latest';
    // on a line that is all but dead the browser waits for minutes
    const isAnswered = await raceWithDefault(
      registration.update().then(() => true),
      ANSWER_WAIT_MS,
      false,
    );
    if (!isAnswered) return 'failed';
    if (registration.waiting) return 'ready';
    const { installing } = registration;
    if (!installing) return 'latest';
    await raceWithDefault(hasSettled(installing), settleMs, undefined);
    // its files could not all be fetched
    if (installing.state === 'redundant') return 'failed';
    return registration.waiting || installing.state === 'installed' ? 'ready' : 'latest';
  } catch {
    return 'failed';
  }
}

/** Looks for a newer build and says what it found. */
export async function checkForUpdateManually(): Promise<void> {
  if (isAndroidShell) return checkPackageManually();
  const outcome = await checkServiceWorkerUpdate(async () => navigator.serviceWorker?.getRegistration());
  if (outcome === 'failed') showToast(tMobile('networkRequestFailed'), 'error');
  else showToast(tMobile(outcome === 'ready' ? 'upgradeWebReadyNextLaunch' : 'upgradeAlreadyLatest'));
}
