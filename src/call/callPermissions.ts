/*
 * Decides whether the microphone and camera let a call go on, and asks for what an outgoing call
 * needs beside them. `ensureMic` probes the microphone and leaves its verdict in
 * `isMicrophoneBlocked`; `onMicDenied` reads that flag, so it depends on the latest probe having
 * finished. The notification guide runs apart from the devices, in the Android shell alone, and
 * keeps the time of its last showing in local storage.
 */
import { DAY_MS } from '@/base/durations';
import { isAndroidShell } from '@/base/runtime';
import { createSingleFlight } from '@/base/singleFlight';
import { readLocal, writeLocal } from '@/base/storage';
import { diagLog } from '@/diagnostics/diagLog';
import { tMobile } from '@/i18n/i18n';
import { getNotificationPermissionAdapter, type NotificationPermissionState } from '@/notifications/permission';
import { showConfirm, showToast } from '@/ui/feedback';
import type { CallPermissions } from './callPorts';
import { isDenial, stopStream } from './mediaDevices';
import { openPopupPermissionSettings, PERMISSION_SETTINGS_TARGET, probeMicrophone } from './micProbe';

const GUIDE_KEY = 'vrel.call.notifyGuideAt';
const GUIDE_EVERY_MS = 7 * DAY_MS;

/**
 * Nothing stored is read as 0, so the guide is due. Shown six days ago it waits; at exactly seven
 * days it is due again, because the comparison is strict.
 */
function isNotifyGuideDue(state: NotificationPermissionState, shownAt: number, now: number): boolean {
  if (state === 'granted' || state === 'unsupported') return false;
  // a time in the future comes from a clock that was wrong
  return !(shownAt > 0 && shownAt <= now && now - shownAt < GUIDE_EVERY_MS);
}

/** Without notifications the phone stays silent when somebody calls back: says so once a week. */
async function runCallNotifyGuide(): Promise<void> {
  try {
    const notifications = getNotificationPermissionAdapter();
    const state = await notifications.getPermission();
    const now = Date.now();
    if (!isNotifyGuideDue(state, Number(readLocal(GUIDE_KEY)), now)) return;
    // Stored before the dialog opens, so putting it off or a failing dialog also counts as shown.
    writeLocal(GUIDE_KEY, String(now));
    const isWanted = await showConfirm({
      title: tMobile('uirCallNotifyGuideTitle'),
      content: tMobile('uirCallNotifyGuideBody'),
      okText: tMobile('uirCallNotifyGuideOk'),
      cancelText: tMobile('uirCallNotifyGuideLater'),
    });
    if (isWanted && (await notifications.request()) !== 'granted') showToast(tMobile('uirCallNotifyStillOff'), 'info');
  } catch (error) {
    // The error ends here, so a failing guide cannot reject `beforeOutgoingMedia`.
    diagLog(`call: notify guide failed ${error}`, 'warn');
  }
}

async function offerMicrophoneSettings(): Promise<void> {
  const isWanted = await showConfirm({
    title: tMobile('uirCallMicPermissionTitle'),
    content: tMobile('uirCallMicPermissionSettingsHint'),
    okText: tMobile('permissionOpenSettings'),
  });
  if (isWanted) await openPopupPermissionSettings();
}

const once = createSingleFlight();
let isMicrophoneBlocked = false;

/** Only a refusal keeps a device out of a call; whatever else is wrong with it, the call goes on without. */
export const callPermissions: CallPermissions = {
  async ensureMic() {
    const probe = await probeMicrophone();
    if (probe.status === 'granted') stopStream(probe.stream);
    // Set anew by each probe, so a block that has been lifted does not linger. A plain "denied"
    // also stops the call, but leads to no settings dialog.
    isMicrophoneBlocked = probe.status === 'blocked';
    return probe.status !== 'blocked' && probe.status !== 'denied';
  },
  async ensureCam() {
    try {
      stopStream(await navigator.mediaDevices.getUserMedia({ video: true }));
      return true;
    } catch (error) {
      return !isDenial(error);
    }
  },
  beforeOutgoingMedia: () => (isAndroidShell ? once('guide', runCallNotifyGuide) : Promise.resolve()),
  onMicDenied() {
    if (isMicrophoneBlocked && PERMISSION_SETTINGS_TARGET === 'android-settings') void offerMicrophoneSettings();
  },
};
