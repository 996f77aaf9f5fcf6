import { FileText, Package, RefreshCw, ShieldCheck } from 'lucide-react';
import { useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { BUILD_INFO, copyrightYear } from '@/base/buildInfo';
import { MOBILE_NS, t as tText } from '@/i18n/i18n';
import { pushPage } from '@/mobile/shell/frame/useNavStore';
import { checkForUpdateManually } from '@/mobile/shell/updater/updateCheck';
import { AppLogoMark } from '@/ui/AppLogoMark';
import { EntryRow } from '@/ui/EntryRow';
import { ListSection } from '@/ui/ListSection';
import { Screen } from '@/ui/Screen';
import { TopBar } from '@/ui/TopBar';
import './settingsAboutPage.css';
import { addTap, type TapRun } from './tapRun';

const DOCUMENTS = [
  { kind: 'privacy', labelKey: 'uirAboutPrivacyPolicy', Icon: ShieldCheck },
  { kind: 'terms', labelKey: 'uirAboutServiceTerms', Icon: FileText },
  { kind: 'licenses', labelKey: 'uirAboutOpenSourceLicenses', Icon: Package },
] as const;

export default function SettingsAboutPage() {
  const { t } = useTranslation(MOBILE_NS);
  const taps = useRef<TapRun>(undefined);

  /** The one way to the diagnostic log: support tells people how to find it. */
  const tapVersion = () => {
    const { run, opens } = addTap(taps.current, Date.now());
    taps.current = run;
    if (opens) pushPage('/diagnostic-log');
  };

  return (
    <>
      <TopBar back title={t('aboutUs')} />
      <Screen footer={<p className="vq-about__copyright">{tText('legal.copyright', { year: copyrightYear() })}</p>}>
        <div className="vq-about">
          <div className="vq-about__head">
            <AppLogoMark size={64} />
            <h2 className="vq-about__name">{t('uirAboutBrandName')}</h2>
            <button type="button" className="vq-about__version" onClick={tapVersion} data-testid="build-label">
              {t('settingsAbout.version', { v1: BUILD_INFO.version, v2: BUILD_INFO.commit })}
            </button>
          </div>
          <ListSection>
            <EntryRow
              icon={<RefreshCw className="vq-icon" />}
              label={t('uirAboutCheckUpdate')}
              onClick={() => void checkForUpdateManually()}
              testId="about-update"
            />
            {DOCUMENTS.map(({ kind, labelKey, Icon }) => (
              <EntryRow
                key={kind}
                icon={<Icon className="vq-icon" />}
                label={t(labelKey)}
                onClick={() => pushPage(`/legal/${kind}`)}
              />
            ))}
          </ListSection>
        </div>
      </Screen>
    </>
  );
}
