import { useTranslation } from 'react-i18next';
import { ChangePasswordForm } from '@/auth/ChangePasswordForm';
import { useHasBoundPhone } from '@/auth/securityQuestions';
import { MOBILE_NS } from '@/i18n/i18n';
import { useBarColors } from '@/mobile/shell/frame/barColors';
import { TopBar } from '@/ui/TopBar';

export default function SettingsPasswordPage() {
  const { t } = useTranslation(MOBILE_NS);
  const hasPhone = useHasBoundPhone();
  useBarColors({ top: '--vrel-surface-bar', bottom: '--vrel-surface-canvas' });
  return (
    <>
      <TopBar back title={t('changePassword')} />
      <main className="vq-scroll">
        <div className="vq-page__pad">
          <ChangePasswordForm canForgot={hasPhone} />
        </div>
      </main>
    </>
  );
}
