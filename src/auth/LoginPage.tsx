import { useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { copyrightYear } from '@/base/buildInfo';
import { openLegalSheet } from '@/components/legal/LegalSheet';
import { formatDuration } from '@/format/duration';
import { MOBILE_NS, t } from '@/i18n/i18n';
import { AppLogoMark } from '@/ui/AppLogoMark';
import { Button } from '@/ui/Button';
import { InlineNotice } from '@/ui/InlineNotice';
import { TextField, type TextFieldHandle } from '@/ui/TextField';
import { AuthForm, AuthPage } from './AuthPage';
import { readLastLoginAccount, readRegistering } from './accountMemory';
import { isPlausiblePhone, stripPhoneSeparators } from './accountRules';
import { openForgotPassword, pushAuthStep } from './authFlow';
import { useIsSigningOut, useSignInBusy } from './session';
import { useLogin } from './useLogin';
import './loginPage.css';

const NOTICE_ID = 'login-notice';

function AuthBrandHeader({ welcome, tagline }: { welcome: string; tagline: string }) {
  return (
    <header className="vq-brand" data-vq-role="auth-brand">
      <AppLogoMark className="vq-brand__mark" />
      <h1 className="vq-brand__title">{welcome}</h1>
      <p className="vq-brand__tag">{tagline}</p>
    </header>
  );
}

function LoginLegalFooter() {
  const { t: tm } = useTranslation(MOBILE_NS);
  return (
    <p className="vq-login__legal" data-vq-role="auth-legal">
      <span>{t('legal.copyright', { year: copyrightYear() })}</span>
      <span aria-hidden="true">·</span>
      <button type="button" onClick={() => openLegalSheet('privacy', tm)}>
        {tm('protocolPrivacy')}
      </button>
      <span aria-hidden="true">·</span>
      <button type="button" onClick={() => openLegalSheet('terms', tm)}>
        {tm('protocolTerms')}
      </button>
    </p>
  );
}

export function LoginPage() {
  const { t: tm } = useTranslation(MOBILE_NS);
  const account = useRef<TextFieldHandle>(null);
  const password = useRef<TextFieldHandle>(null);
  const [lastAccount] = useState(() => readRegistering() || readLastLoginAccount());
  const login = useLogin({ account, password }, lastAccount);
  const isBusy = useSignInBusy();
  const isSigningOut = useIsSigningOut();
  const isLimited = login.limitedSeconds > 0;
  const notice = isLimited
    ? { text: tm('login.rateLimitedCountdown', { v1: formatDuration(login.limitedSeconds) }) }
    : login.notice;
  const submit = () => void login.submit();

  const openForgot = () => {
    const typed = account.current?.getValue() ?? '';
    openForgotPassword(isPlausiblePhone(typed) ? stripPhoneSeparators(typed) : '');
  };

  return (
    <AuthPage variant="center" footer={<LoginLegalFooter />}>
      <AuthBrandHeader welcome={tm('welcome')} tagline={tm('splashTagline')} />
      <div className="vq-login__slot">
        <InlineNotice id={NOTICE_ID} {...notice} isCountdown={isLimited} />
      </div>
      <AuthForm className="vq-login__form" vqRole="login-form" onSubmit={submit}>
        <TextField
          ref={account}
          label={tm('login.identifier.label')}
          placeholder={tm('login.identifier.placeholder')}
          kind="id"
          name="username"
          autoComplete="username"
          enterKeyHint="next"
          clearable
          defaultValue={lastAccount}
          error={login.fieldInError === 'account'}
          errorId={NOTICE_ID}
          onChange={login.onAccountChange}
          onSubmit={() => password.current?.focus()}
          disabled={isSigningOut}
          testId="login-account"
        />
        <TextField
          ref={password}
          label={tm('password')}
          placeholder={tm('plsEnterPassword')}
          kind="password"
          name="password"
          autoComplete="current-password"
          enterKeyHint="go"
          clearable
          error={login.fieldInError === 'password'}
          errorId={NOTICE_ID}
          onChange={login.onPasswordChange}
          onSubmit={submit}
          disabled={isSigningOut}
          testId="login-password"
        />
        <div className="vq-login__forgot">
          <Button variant="text" size="sm" disabled={isSigningOut} onClick={openForgot} testId="login-forgot">
            {tm('login.forgotPassword')}
          </Button>
        </div>
        <Button size="lg" block loading={isBusy} disabled={isLimited} onClick={submit} testId="login-submit">
          {tm('login')}
        </Button>
      </AuthForm>
      <p className="vq-login__up">
        {tm('noAccountYet')}{' '}
        <Button
          variant="text"
          size="sm"
          disabled={isSigningOut}
          onClick={() => pushAuthStep('register')}
          testId="login-register"
        >
          {tm('registerNow')}
        </Button>
      </p>
    </AuthPage>
  );
}
