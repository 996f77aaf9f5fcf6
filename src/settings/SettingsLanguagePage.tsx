import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { getLocalePreference, type LocalePreference, MOBILE_NS, setLocalePreference, tMobile } from '@/i18n/i18n';
import { LOCALE_LABEL_KEYS } from '@/i18n/localePreference';
import { showToast } from '@/ui/feedback';
import { ListSection } from '@/ui/ListSection';
import { RadioGroup } from '@/ui/RadioGroup';
import { TopBar } from '@/ui/TopBar';

const OPTIONS: readonly LocalePreference[] = ['follow', 'zh-CN', 'en-US'];

export default function SettingsLanguagePage() {
  const { t } = useTranslation(MOBILE_NS);
  /** whose texts are still on their way */
  const [asked, setAsked] = useState<LocalePreference>();

  const choose = async (option: LocalePreference) => {
    setAsked(option);
    try {
      await setLocalePreference(option);
    } catch {
      showToast(tMobile('networkNotStable'), 'error');
    }
    setAsked((latest) => (latest === option ? undefined : latest));
  };

  return (
    <>
      <TopBar back title={t('languageSetup')} />
      <main className="vq-scroll">
        <div className="vq-page__pad">
          <ListSection inset="text">
            <RadioGroup
              ariaLabel={t('languageSetup')}
              options={OPTIONS.map((value) => ({ value, label: t(LOCALE_LABEL_KEYS[value]) }))}
              value={asked ?? getLocalePreference()}
              onChange={(option) => void choose(option)}
            />
          </ListSection>
        </div>
      </main>
    </>
  );
}
