import { Bell, MessageSquareText, Vibrate } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { MOBILE_NS, tMobile, t as tText } from '@/i18n/i18n';
import { useNotificationPermission } from '@/notifications/permission';
import { saveOwnProfile, useUserStore } from '@/store/useUserStore';
import { showToast } from '@/ui/feedback';
import { WaveIcon } from '@/ui/Icons';
import { ListSection } from '@/ui/ListSection';
import { SwitchRefused, SwitchRow } from '@/ui/SwitchRow';
import { TopBar } from '@/ui/TopBar';

/** The system's own permission: the app can ask for it, but not give it back. */
function SystemRow() {
  const { t } = useTranslation(MOBILE_NS);
  const { state, request, openSystemSettings, canOpenSystemSettings } = useNotificationPermission();
  const isOff = state !== undefined && state !== 'granted';

  const turn = async (on: boolean) => {
    if (!on) {
      if (!(await openSystemSettings())) showToast(tMobile('settingsNotif.openSystemToOff'));
      throw new SwitchRefused();
    }
    const answer = await request();
    if (answer === 'granted') return;
    if (answer === 'unsupported') {
      showToast(tMobile('settingsNotif.unsupported'));
    } else if (state === 'denied' && !canOpenSystemSettings) {
      // browsers ask only once
      showToast(tText('placeholder.notificationPermissionDeniedHint'));
    }
    throw new SwitchRefused();
  };

  return (
    <SwitchRow
      icon={<Bell className="vq-icon" />}
      label={t('systemNotification')}
      subtitle={isOff ? t('systemNotificationOffHint') : undefined}
      value={!isOff}
      writeMode="confirmed"
      onChange={turn}
      testId="notifications-system"
    />
  );
}

/** The account's own switches hold for all its devices. */
const saveAlert = (field: 'allowBeep' | 'allowVibration', on: boolean) => saveOwnProfile({ [field]: on ? 1 : 0 });

const savePreview = (showMessageDetail: boolean) => useUserStore.getState().updateAppSettings({ showMessageDetail });

/** An account that has never set a switch has it on. */
const isOn = (flag: number | undefined) => Number(flag ?? 1) !== 0;

export default function SettingsNotificationsPage() {
  const { t } = useTranslation(MOBILE_NS);
  const hasSound = useUserStore(({ selfInfo }) => isOn(selfInfo.allowBeep));
  const hasVibration = useUserStore(({ selfInfo }) => isOn(selfInfo.allowVibration));
  const showsDetail = useUserStore(({ appSettings }) => appSettings.showMessageDetail);

  return (
    <>
      <TopBar back title={t('messageNotification')} />
      <main className="vq-scroll">
        <div className="vq-page__pad">
          <ListSection note={t('notificationSettingsHint')}>
            <SystemRow />
            <SwitchRow
              icon={<WaveIcon className="vq-icon" />}
              label={t('notificationSound')}
              value={hasSound}
              writeMode="confirmed"
              onChange={(on) => saveAlert('allowBeep', on)}
              testId="notifications-sound"
            />
            <SwitchRow
              icon={<Vibrate className="vq-icon" />}
              label={t('notificationVibration')}
              value={hasVibration}
              writeMode="confirmed"
              onChange={(on) => saveAlert('allowVibration', on)}
              testId="notifications-vibration"
            />
            <SwitchRow
              icon={<MessageSquareText className="vq-icon" />}
              label={t('notificationShowDetail')}
              subtitle={t(showsDetail ? 'notificationShowDetailOnHint' : 'notificationShowDetailOffHint')}
              value={showsDetail}
              onChange={savePreview}
              testId="notifications-preview"
            />
          </ListSection>
        </div>
      </main>
    </>
  );
}
