import {
  BadgeCheck,
  Bell,
  Info,
  Languages,
  LockKeyhole,
  type LucideIcon,
  MonitorSmartphone,
  UserX,
} from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { useVerificationStatus, type VerificationState } from '@/auth/verification/verificationStatus';
import { MOBILE_NS } from '@/i18n/i18n';
import { effectiveLanguage, LOCALE_LABEL_KEYS } from '@/i18n/localePreference';
import type { FixedPath } from '@/mobile/shell/frame/pagePaths';
import { pushPage } from '@/mobile/shell/frame/useNavStore';
import { EntryRow } from '@/ui/EntryRow';
import { ListSection } from '@/ui/ListSection';
import { TopBar } from '@/ui/TopBar';

interface Entry {
  name: string;
  labelKey: string;
  path: FixedPath;
  Icon: LucideIcon;
}

/** The rows, card by card. */
const CARDS: readonly (readonly Entry[])[] = [
  [{ name: 'verification', labelKey: 'uirVerificationEntry', path: '/verification', Icon: BadgeCheck }],
  [
    { name: 'language', labelKey: 'languageSetup', path: '/settings/language', Icon: Languages },
    { name: 'notifications', labelKey: 'messageNotification', path: '/settings/notifications', Icon: Bell },
  ],
  [
    { name: 'password', labelKey: 'changePassword', path: '/settings/password', Icon: LockKeyhole },
    { name: 'deletion', labelKey: 'uirAccountDeletionTitle', path: '/settings/account-deletion', Icon: UserX },
    { name: 'devices', labelKey: 'settings_devices.title', path: '/settings/devices', Icon: MonitorSmartphone },
  ],
  [{ name: 'about', labelKey: 'uirAboutEntry', path: '/settings/about', Icon: Info }],
];

const VERIFICATION_STATE_KEYS: Record<VerificationState, string> = {
  none: 'uirVerificationEntryStateNone',
  pending: 'uirVerificationEntryStatePending',
  rejected: 'uirVerificationEntryStateRejected',
  approved: 'uirVerificationEntryStateApproved',
  revoked: 'uirVerificationEntryStateNone',
};

export default function SettingsPage() {
  const { t } = useTranslation(MOBILE_NS);
  const { state: verification } = useVerificationStatus();
  const values: Record<string, string | undefined> = {
    language: t(LOCALE_LABEL_KEYS[effectiveLanguage()]),
    verification: verification && t(VERIFICATION_STATE_KEYS[verification]),
  };
  return (
    <>
      <TopBar back title={t('accountSetup')} />
      <main className="vq-scroll">
        <div className="vq-page__pad">
          {CARDS.map((entries) => (
            <ListSection key={entries[0]?.name}>
              {entries.map(({ name, labelKey, path, Icon }) => (
                <EntryRow
                  key={name}
                  icon={<Icon className="vq-icon" />}
                  label={t(labelKey)}
                  value={values[name]}
                  onClick={() => pushPage(path)}
                  vqId={`settings.${name}`}
                />
              ))}
            </ListSection>
          ))}
        </div>
      </main>
    </>
  );
}
