import { type ComponentType, useEffect, useMemo, useState } from 'react';
import { minimizeShellApp } from '@/base/appLifecycle';
import { BACK_PRIORITY, registerBackHandler } from '@/mobile/shell/frame/backHandlers';
import { PageContext } from '@/mobile/shell/frame/pageContext';
import { type AuthStep, clearAuthLeaving, popAuthStep, startAuthFlow, useAuthFlowStore } from './authFlow';
import { DeviceVerifyPage } from './DeviceVerifyPage';
import { ForgotPasswordPage } from './ForgotPasswordPage';
import { LoginPage } from './LoginPage';
import { RegisterPage } from './RegisterPage';
import './authFlowHost.css';

const AUTH_SCREENS: Record<AuthStep, ComponentType> = {
  login: LoginPage,
  device: DeviceVerifyPage,
  register: RegisterPage,
  forgot: ForgotPasswordPage,
};

interface AuthLayerProps {
  screen: AuthStep;
  /** on top, with nothing sliding out over it */
  active: boolean;
  visible: boolean;
  /** slides in when it appears */
  pushed: boolean;
  leaving: boolean;
}

function AuthLayer({ screen, active, visible, pushed, leaving }: AuthLayerProps) {
  const [entering, setEntering] = useState(pushed);
  const context = useMemo(() => ({ active, isRoot: false }), [active]);
  const content = useMemo(() => {
    const Page = AUTH_SCREENS[screen];
    return <Page />;
  }, [screen]);

  return (
    <section
      className="vq-authflow__layer"
      data-vq-role="page"
      data-screen={screen}
      data-visible={visible}
      data-anim={leaving ? 'leave' : entering ? 'enter' : undefined}
      aria-hidden={!visible || undefined}
      inert={!visible}
      onAnimationEnd={(event) => {
        if (event.target !== event.currentTarget) return;
        if (leaving) clearAuthLeaving();
        else setEntering(false);
      }}
    >
      <PageContext value={context}>{content}</PageContext>
    </section>
  );
}

/** "Back" never leaves the sign-in screens; the phone shell goes to the background instead. */
function goBack(): void {
  if (!popAuthStep()) minimizeShellApp();
}

/** What is shown while nobody is signed in: the login page, and the others on top of it. */
export function AuthFlowHost() {
  const { stack, leaving } = useAuthFlowStore();

  useEffect(startAuthFlow, []);
  useEffect(() => registerBackHandler(BACK_PRIORITY.route, goBack), []);

  const isAboveLogin = stack.length > 1;
  useEffect(() => {
    // Passes every back on to the screens, and tells the browser's history that there is something to go back to.
    if (isAboveLogin) return registerBackHandler(BACK_PRIORITY.viewer, () => false);
  }, [isAboveLogin]);

  // A layer that leaves keeps its key, and with it what was typed there.
  const layers = leaving ? [...stack, leaving] : stack;
  return (
    <div className="vq-authflow" data-vq-role="auth-flow">
      {layers.map((step, index) => {
        const isTop = index === stack.length - 1;
        const isLeaving = index === stack.length;
        return (
          <AuthLayer
            key={step}
            screen={step}
            active={isTop && !leaving}
            visible={isTop || isLeaving}
            pushed={index > 0 && !isLeaving}
            leaving={isLeaving}
          />
        );
      })}
    </div>
  );
}
