/*
 * Tells the person why a recording failed. A blocked microphone gets a dialog about the settings;
 * the other failures get an error toast, its text key looked up by the failure.
 */
import { MIC_FAILURE_TEXT_KEYS, openPopupPermissionSettings, PERMISSION_SETTINGS_TARGET } from '@/call/micProbe';
import { tMobile } from '@/i18n/i18n';
import { showConfirm, showToast } from '@/ui/feedback';
import type { VoiceFailure } from './voiceRecorder';

/**
 * The Record over VoiceFailure makes a new kind of failure a type error until it has a text.
 */
const FAILURE_TEXT_KEYS: Record<VoiceFailure, string> = {
  ...MIC_FAILURE_TEXT_KEYS,
  empty: 'uirChatVoiceEmpty',
  error: 'uirChatVoiceFailed',
  'record-error': 'uirChatVoiceFailed',
};

/** How a microphone that is blocked is allowed again. */
async function showWayToSettings(): Promise<void> {
  const title = tMobile('uirChatVoicePermissionTitle');
  if (PERMISSION_SETTINGS_TARGET === 'android-settings') {
    const content = tMobile('uirChatVoicePermissionBody');
    if (await showConfirm({ title, content, okText: tMobile('permissionOpenSettings') }))
      await openPopupPermissionSettings();
    return;
  }
  const bodyKey = PERMISSION_SETTINGS_TARGET === 'ios-settings' ? 'iosSettingsBody' : 'browserSettingsBody';
  // The answer is not read: this dialog explains the way but opens nothing.
  await showConfirm({ title, content: tMobile(`voiceMsg.${bodyKey}`), okText: tMobile('determine'), cancelText: '' });
}

export function showVoiceFailure(failure: VoiceFailure): void {
  if (failure === 'blocked') void showWayToSettings();
  else showToast(tMobile(FAILURE_TEXT_KEYS[failure]), 'error');
}
