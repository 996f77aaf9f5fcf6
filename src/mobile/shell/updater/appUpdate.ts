import { DAY_MS } from '@/base/durations';
import { type UpdateInfo, VrelUpdate } from '@/base/plugins';
import { isAndroidShell } from '@/base/runtime';
import { tMobile } from '@/i18n/i18n';
import { showToast } from '@/ui/feedback';
import { openUpdateDialog } from './UpdateDialog';
import { readIgnoredVersion, readLastAttemptAt, versionKeyOf, writeLastAttemptAt } from './updateStorage';

const CHECK_INTERVAL_MS = DAY_MS;

let isDialogOpen = false;
/** "Later" holds until the app starts again. */
let isSnoozed = false;

function offer(info: UpdateInfo, manual: boolean): void {
  isDialogOpen = true;
  openUpdateDialog(info, {
    manual,
    onLater: () => {
      isSnoozed = true;
    },
    onGone: () => {
      isDialogOpen = false;
    },
  });
}

/** A package that an earlier run has fetched whole. */
const hasPendingPackage = async (): Promise<boolean> => {
  try {
    return Boolean((await VrelUpdate.pending({})).path);
  } catch {
    return false;
  }
};

/** Once a day after the start, and at once when a finished package waits. */
export async function autoCheckForUpdate(): Promise<void> {
  if (!isAndroidShell || isDialogOpen || isSnoozed) return;
  const isDue = (await hasPendingPackage()) || Date.now() - readLastAttemptAt() >= CHECK_INTERVAL_MS;
  if (!isDue) return;
  writeLastAttemptAt(Date.now());
  try {
    const info = await VrelUpdate.check();
    const isIgnored = !info.force && versionKeyOf(info) === readIgnoredVersion();
    if (info.hasUpdate && !isIgnored && !isDialogOpen) offer(info, false);
  } catch (error) {
    console.warn('[upgrade] auto check failed', error);
  }
}

/** The person asks for an update of the phone shell's package. */
export async function checkPackageManually(): Promise<void> {
  if (isDialogOpen) return;
  try {
    const info = await VrelUpdate.check();
    writeLastAttemptAt(Date.now());
    if (!info.hasUpdate) showToast(tMobile('upgradeAlreadyLatest'));
    else if (!isDialogOpen) offer(info, true);
  } catch (error) {
    writeLastAttemptAt(Date.now());
    console.warn('[upgrade] manual check failed', error);
    showToast(tMobile('networkRequestFailed'), 'error');
  }
}
