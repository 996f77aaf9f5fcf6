/*
 * Puts a confirmation dialog and a closing message around the removal of one device or of all
 * others. Both exported functions hand their texts and their removal call to confirmRemoval, which
 * carries the result from the dialog's callback to the message.
 */
import type { DeviceEntry } from '@/api/deviceApi';
import { tMobile } from '@/i18n/i18n';
import { showConfirm, showToast } from '@/ui/feedback';
import { countText, removalTextKey } from './deviceTexts';
import { deviceTrustErrorKey, type RemovalResult, revokeDevice, revokeOtherDevices } from './deviceTrust';

interface Removal {
  titleKey: string;
  content: string;
  okKey: string;
  remove: () => Promise<RemovalResult>;
  doneText: (result: RemovalResult & { ok: true }) => string;
}

/** Asks first, removes while the dialog waits, and says how it went. */
async function confirmRemoval({ titleKey, content, okKey, remove, doneText }: Removal): Promise<void> {
  // The cast keeps the type wide. With a plain undefined, TypeScript would not see the assignment
  // inside the callback and would treat the code after the check below as unreachable.
  let result = undefined as RemovalResult | undefined;
  await showConfirm({
    title: tMobile(titleKey),
    content,
    okText: tMobile(okKey),
    cancelText: tMobile('settings_devices.confirm.cancel'),
    danger: true,
    onConfirm: async () => {
      result = await remove();
    },
  });
  // Still unset when the removal was never started, as after a cancel, so there is nothing to
  // report.
  if (!result) return;
  if (result.ok) return showToast(doneText(result), 'success');
  const { failure } = result;
  // The page itself says from when on this device may remove others.
  if (failure.kind === 'fresh' && failure.allowedAt) return;
  showToast(tMobile(deviceTrustErrorKey(failure)), 'error');
}

export const confirmDeviceRemoval = ({ deviceID, signedOut = false }: DeviceEntry, enforce: boolean): Promise<void> =>
  confirmRemoval({
    titleKey: 'settings_devices.confirm.remove.title',
    content: tMobile(removalTextKey(signedOut, enforce)),
    okKey: 'settings_devices.confirm.ok',
    remove: () => revokeDevice(deviceID),
    doneText: ({ degraded }) => tMobile(`settings_devices.toast.removed${degraded ? '_degraded' : ''}`),
  });

export const confirmOthersRemoval = (count: number): Promise<void> =>
  confirmRemoval({
    titleKey: 'settings_devices.confirm.remove_others.title',
    content: countText(tMobile, 'settings_devices.confirm.remove_others.body', count),
    okKey: 'settings_devices.confirm.ok_all',
    remove: revokeOtherDevices,
    // Names the number from the result, which can differ from the count the question was asked
    // with.
    doneText: ({ removed }) => countText(tMobile, 'settings_devices.toast.removed_others', removed),
  });
