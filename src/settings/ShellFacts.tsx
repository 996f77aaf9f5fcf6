import {
  AppWindow,
  Bell,
  BellRing,
  Cpu,
  Globe,
  type LucideIcon,
  PhoneIncoming,
  RefreshCw,
  Settings,
  Smartphone,
} from 'lucide-react';
import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { BUILD_INFO, formatBuildLabel, isSameAppVersion } from '@/base/buildInfo';
import { VrelCall, VrelPush, VrelUpdate } from '@/base/plugins';
import { MOBILE_NS, tMobile } from '@/i18n/i18n';
import { sdkRuntime } from '@/im/imsdk';
import { usePageContext } from '@/mobile/shell/frame/pageContext';
import { checkForUpdateManually } from '@/mobile/shell/updater/updateCheck';
import { EntryRow } from '@/ui/EntryRow';
import { showToast } from '@/ui/feedback';
import { ListSection } from '@/ui/ListSection';

const TEST_CALL_DELAY_MS = 5000;

async function readFacts() {
  const [app, call, push] = await Promise.all([
    VrelUpdate.getInfo(),
    VrelCall.getPermissionState(),
    VrelPush.checkPermission(),
  ]);
  return { app, call, push };
}
type Facts = Awaited<ReturnType<typeof readFacts>>;

/** Read anew whenever the page comes to the front: the person may come from the phone's settings. */
function useFacts(): Facts | undefined {
  const { active } = usePageContext();
  const [facts, setFacts] = useState<Facts>();
  useEffect(() => {
    if (active) readFacts().then(setFacts, () => {});
  }, [active]);
  return facts;
}

function simulateCall(): void {
  showToast(tMobile('meShell.testIncoming'));
  setTimeout(() => {
    const invite = {
      roomID: `diag-${Date.now()}`,
      inviterUserID: 'diag',
      inviteeUserIDList: [],
      mediaType: 'audio',
      timeout: 30,
    };
    VrelCall.showIncoming({ invite, caller: 'Vrelmoot' }).catch((error) => console.warn('[diag-log] test call', error));
  }, TEST_CALL_DELAY_MS);
}

const openCallSettings = () =>
  void VrelCall.openFullScreenIntentSettings().catch((error) => console.warn('[diag-log] call settings', error));

/** The phone shell's own build, and what calls need from the phone. */
export function ShellFacts() {
  const { t } = useTranslation(MOBILE_NS);
  const facts = useFacts();
  const { version, build } = facts?.app ?? {};
  const permission = (state: string | undefined) => t(`meShell.${state ?? 'unknown'}`);
  const fact = (Icon: LucideIcon, label: string, value: string) => (
    <EntryRow icon={<Icon className="vq-icon" />} label={label} value={value} chevron={false} />
  );

  return (
    <ListSection>
      {fact(Smartphone, 'APK', version ? `${version} (${build})` : '…')}
      <div data-version-match={version && isSameAppVersion(version, BUILD_INFO.version)}>
        {fact(Globe, t('meShell.webBuild'), formatBuildLabel())}
      </div>
      {fact(Cpu, 'SDK', sdkRuntime)}
      {fact(Bell, t('meShell.notifPerm'), permission(facts?.push.notifications))}
      {fact(BellRing, t('meShell.fsiPerm'), permission(facts?.call.fullScreenIntent))}
      {fact(AppWindow, t('meShell.bgPopupPerm'), permission(facts?.call.backgroundPopup))}
      <EntryRow
        icon={<RefreshCw className="vq-icon" />}
        label={t('meShell.checkUpdate')}
        chevron={false}
        onClick={() => void checkForUpdateManually()}
      />
      <EntryRow
        icon={<PhoneIncoming className="vq-icon" />}
        label={t('meShell.testIncoming')}
        chevron={false}
        onClick={simulateCall}
      />
      <EntryRow
        icon={<Settings className="vq-icon" />}
        label={t('meShell.openFsi')}
        chevron={false}
        onClick={openCallSettings}
      />
    </ListSection>
  );
}
