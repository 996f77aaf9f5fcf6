import type { ReactNode } from 'react';
import { isLeavingAsked } from '@/mobile/shell/frame/backHandlers';
import { BareLogoMark } from '@/ui/AppLogoMark';
import { Screen } from '@/ui/Screen';
import { TopBar } from '@/ui/TopBar';
import './authPage.css';

interface CenterPageProps {
  /** in the middle of the screen, without a bar */
  variant: 'center';
  children: ReactNode;
  footer?: ReactNode;
}

interface SubPageProps {
  /** under a bar with a back button */
  variant: 'sub';
  title: string;
  subtitle?: string;
  /** not before the person has agreed, where something would be lost */
  onBack: () => void;
  children: ReactNode;
  footer?: ReactNode;
}

/** The frame of every sign-in screen. */
export function AuthPage(props: CenterPageProps | SubPageProps) {
  const footer = props.footer && <footer className="vq-auth__footer">{props.footer}</footer>;
  if (props.variant === 'center') {
    return (
      <div className="vq-auth" data-variant="center">
        <BareLogoMark className="vq-auth__water" />
        <Screen pad="auth" centerIn="remaining" footer={footer}>
          <main className="vq-auth__body">{props.children}</main>
        </Screen>
      </div>
    );
  }
  return (
    <div className="vq-auth" data-variant="sub">
      <TopBar back title={props.title} onBack={() => void (isLeavingAsked() || props.onBack())} />
      <div className="vq-scroll vq-auth__scroll">
        <main className="vq-auth__sub">
          {props.subtitle && <p className="vq-auth__subtitle">{props.subtitle}</p>}
          {props.children}
        </main>
        {footer}
      </div>
    </div>
  );
}

interface AuthFormProps {
  className?: string;
  vqRole: string;
  /** Enter, or what a password manager does in its place */
  onSubmit: () => void;
  children: ReactNode;
}

export function AuthForm({ className = 'vq-auth__form', vqRole, onSubmit, children }: AuthFormProps) {
  return (
    <form
      className={className}
      data-vq-role={vqRole}
      noValidate
      onSubmit={(event) => {
        event.preventDefault();
        onSubmit();
      }}
    >
      {children}
    </form>
  );
}
