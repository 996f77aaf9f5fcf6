import { useTranslation } from 'react-i18next';
import { AuthPage } from '@/auth/AuthPage';
import { ChangePasswordForm } from '@/auth/ChangePasswordForm';
import { useHasBoundPhone } from '@/auth/securityQuestions';
import { MOBILE_NS } from '@/i18n/i18n';
import { popPage } from '@/mobile/shell/frame/useNavStore';

export default function SettingsPasswordPage() {
  const { t } = useTranslation(MOBILE_NS);
  const hasPhone = useHasBoundPhone();
  return (
    <AuthPage variant="sub" title={t('changePassword')} onBack={popPage}>
      <ChangePasswordForm canForgot={hasPhone} />
    </AuthPage>
  );
}
