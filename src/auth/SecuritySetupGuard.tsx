import { useEffect } from 'react';
import { useLatest } from '@/base/useLatest';
import { tMobile } from '@/i18n/i18n';
import { pushPage, useNavStore } from '@/mobile/shell/frame/useNavStore';
import { useSelfUserID } from '@/store/useUserStore';
import { showConfirm } from '@/ui/feedback';
import { securitySetupSkips } from './accountMemory';
import { setupBodyKey, useHasBoundPhone } from './securityQuestions';
import { signOut } from './session';
import { isSessionTerminated } from './useSessionPhaseStore';

const SECURITY_SETUP_PATH = '/security_setup';

const isSecuritySetupOpen = () =>
  Object.values(useNavStore.getState().stacks).some((stack) => stack.some(({ path }) => path === SECURITY_SETUP_PATH));

const waitSecuritySetupClosed = () =>
  new Promise<void>((resolve) => {
    const unsubscribe = useNavStore.subscribe(() => {
      if (isSecuritySetupOpen()) return;
      unsubscribe();
      resolve();
    });
  });

/** May be put off a few times; after that the choice is to do it or to sign out. */
async function askForSetup(hasPhone: boolean, isOver: () => boolean): Promise<void> {
  const { maxSkip, skipCount, bumpSkip } = securitySetupSkips;
  const isForced = skipCount() >= maxSkip;
  const isAccepted = await showConfirm({
    title: tMobile('securitySetup.title'),
    content: tMobile(setupBodyKey(hasPhone)),
    okText: tMobile('securitySetup.go'),
    cancelText: tMobile(isForced ? 'securitySetup.logout' : 'securitySetup.later'),
    dismissible: !isForced,
    forced: isForced,
  });
  if (isOver()) return;
  if (!isAccepted) {
    if (isForced) await signOut();
    else bumpSkip();
    return;
  }
  pushPage(SECURITY_SETUP_PATH);
  if (!isForced) return;
  await waitSecuritySetupClosed();
  // A finished set-up starts the count anew.
  if (!isOver() && skipCount() >= maxSkip) await askForSetup(hasPhone, isOver);
}

/** After a sign-in that asked for it: the way to a phone number and a security question. */
export function SecuritySetupGuard() {
  const userID = useSelfUserID();
  const hasPhone = useHasBoundPhone();
  const latest = useLatest(hasPhone);
  const isKnown = hasPhone !== undefined;
  useEffect(() => {
    if (!userID || !isKnown || !securitySetupSkips.isPending()) return;
    let isGone = false;
    void askForSetup(latest.current === true, () => isGone || isSessionTerminated());
    return () => {
      isGone = true;
    };
  }, [userID, isKnown]);
  return null;
}
