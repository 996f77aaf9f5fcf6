import { useTranslation } from 'react-i18next';
import { MOBILE_NS } from '@/i18n/i18n';
import { BACK_PRIORITY, useBackHandler } from '@/mobile/shell/frame/backHandlers';
import { Button } from '@/ui/Button';
import { showConfirm } from '@/ui/feedback';
import { TopBar } from '@/ui/TopBar';
import { ChangePasswordForm } from './ChangePasswordForm';
import { signOut } from './session';
import './authPage.css';

/** In place of the app, until an account has changed the password that somebody else gave it. */
export default function ForcedChangePasswordPage() {
  const { t } = useTranslation(MOBILE_NS);
  // There is nothing to go back to; at this level the browser's back stays here too.
  useBackHandler(BACK_PRIORITY.viewer, () => true);

  const askToSignOut = async () => {
    const isSure = await showConfirm({
      title: t('logoutHint'),
      content: t('uirChangePasswordForcedLogoutHint'),
      okText: t('logout'),
      cancelText: t('cancel'),
      danger: true,
    });
    if (isSure) await signOut();
  };

  return (
    <div className="vq-page vq-forced">
      <TopBar
        title={t('changePassword')}
        right={
          <Button variant="text" size="sm" onClick={() => void askToSignOut()} testId="forced-sign-out">
            {t('logout')}
          </Button>
        }
      />
      <div className="vq-scroll vq-auth__scroll">
        <main className="vq-auth__sub">
          <ChangePasswordForm forced />
        </main>
      </div>
    </div>
  );
}
