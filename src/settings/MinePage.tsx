import { Aperture, Bookmark, Bot, Gamepad2, Moon, Settings, SlidersHorizontal, Wallet } from 'lucide-react';
import { useEffect } from 'react';
import { useTranslation } from 'react-i18next';
import { signOut } from '@/auth/session';
import { openProfile } from '@/contacts/profilePath';
import { useContactIndex } from '@/contacts/useContactIndex';
import { openSingleChat } from '@/conversations/openChat';
import { countUnsentMessages } from '@/conversations/unstoredTexts';
import { MOBILE_NS, tMobile } from '@/i18n/i18n';
import { useBarColors } from '@/mobile/shell/frame/barColors';
import { usePageContext } from '@/mobile/shell/frame/pageContext';
import { useScrollToTopOnTabTap } from '@/mobile/shell/frame/tabReselect';
import { noteTopPage, pushPage } from '@/mobile/shell/frame/useNavStore';
import { markMomentsSeen, useMomentsHasNew } from '@/moments/momentsBadge';
import { useDisplayName } from '@/store/displayNames';
import { useSelfInfo } from '@/store/entityViews';
import { useCapabilities } from '@/store/useCapabilities';
import { useThemeStore } from '@/store/useThemeStore';
import { useUserStore } from '@/store/useUserStore';
import { useVerified, useVerifiedStore } from '@/store/useVerifiedStore';
import { Avatar } from '@/ui/Avatar';
import { CardRow } from '@/ui/CardRow';
import { EntryRow } from '@/ui/EntryRow';
import { showConfirm, showToast } from '@/ui/feedback';
import { ListSection } from '@/ui/ListSection';
import { Skeleton } from '@/ui/Skeleton';
import { SwitchRow } from '@/ui/SwitchRow';
import { VerifiedBadge } from '@/ui/VerifiedBadge';
import './minePage.css';

/** The chat that a person has with themself. */
async function openSavedMessages(): Promise<void> {
  const { userID } = useUserStore.getState().selfInfo;
  if (!userID) return;
  try {
    await openSingleChat(userID);
  } catch (error) {
    console.warn('[mine] open saved messages failed', error);
    showToast(tMobile('uirContactsLoadFailed'), 'error');
  }
}

async function confirmSignOut(): Promise<void> {
  const isStillOnTop = noteTopPage();
  const count = await countUnsentMessages();
  if (!isStillOnTop()) return;
  await showConfirm({
    title: tMobile('logoutHint'),
    content: count > 0 ? tMobile('me.logoutLosesUnsent', { count }) : tMobile('uirLogoutKeepLocalHistory'),
    okText: tMobile('logout'),
    danger: true,
    onConfirm: signOut,
  });
}

function ProfileCard() {
  const { t } = useTranslation(MOBILE_NS);
  const { userID, nickname, faceURL } = useSelfInfo();
  const name = useDisplayName(userID);
  const isVerified = useVerified(userID);
  const { active } = usePageContext();
  // the badge may have been given or removed since this tab was last looked at
  useEffect(() => {
    if (active && userID) useVerifiedStore.getState().ensureFetched(userID);
  }, [active, userID]);
  // The sign-in gives the ID; who it is comes a moment later.
  if (!userID || !nickname) {
    return (
      <div className="vq-card" data-variant="profile" aria-hidden="true" data-testid="mine-card-skeleton">
        <Skeleton shape="circle" avatar="xl" />
        <div className="vq-card__main vq-me__lines">
          <Skeleton shape="text" width={0.6} />
          <Skeleton shape="text" width={0.4} />
        </div>
      </div>
    );
  }
  return (
    <CardRow
      variant="profile"
      leading={<Avatar size="xl" id={userID} name={name} src={faceURL} />}
      title={name}
      nameAdornment={isVerified && <VerifiedBadge size="md" />}
      copy={{ text: userID, name: t('userID'), label: t('uirMineUserIDLine', { v1: userID }) }}
      onClick={() => openProfile(userID)}
      testId="mine-card"
    />
  );
}

function MomentsRow() {
  const { t } = useTranslation(MOBILE_NS);
  const hasNew = useMomentsHasNew();
  const { phase, count } = useContactIndex();
  const open = () => {
    markMomentsSeen();
    pushPage('/moments');
  };
  return (
    <EntryRow
      icon={<Aperture className="vq-icon" />}
      label={t('uirFriendsMoments')}
      subtitle={phase === 'ready' && count === 0 ? t('uirMineMomentsEmpty') : undefined}
      dot={hasNew}
      dotLabel={t('uirMomentsNewSemantics')}
      onClick={open}
      testId="mine-moments"
    />
  );
}

function DarkModeRow() {
  const { t } = useTranslation(MOBILE_NS);
  const { mode, setDarkMode } = useThemeStore();
  return (
    <SwitchRow
      icon={<Moon className="vq-icon" />}
      label={t('uirDarkMode')}
      value={mode === 'dark'}
      onChange={setDarkMode}
      testId="mine-dark-mode"
    />
  );
}

/** The third tab: the person's own things, and the way to their settings. */
export default function MinePage() {
  const { t } = useTranslation(MOBILE_NS);
  const { canWallet, canOpsConsole, canAiOps } = useCapabilities();
  const scrollerRef = useScrollToTopOnTabTap<HTMLElement>('me');
  useBarColors({ bottom: '--vrel-surface-tab-bar' });

  return (
    <>
      <div className="vq-me__band" data-vq-role="topbar" />
      <main className="vq-scroll" ref={scrollerRef}>
        <div className="vq-page__pad vq-me">
          <ProfileCard />
          <ListSection>
            <MomentsRow />
          </ListSection>
          <ListSection>
            <EntryRow
              icon={<Bookmark className="vq-icon" />}
              label={t('uirSavedMessages')}
              onClick={() => void openSavedMessages()}
              testId="mine-saved"
            />
            {canWallet && (
              <EntryRow
                icon={<Wallet className="vq-icon" />}
                label={t('wallet')}
                onClick={() => pushPage('/wallet')}
                testId="mine-wallet"
              />
            )}
            <EntryRow
              icon={<Gamepad2 className="vq-icon" />}
              label={t('uirGameCenter')}
              onClick={() => showToast(t('uirGameCenterComingSoon'))}
              testId="mine-games"
            />
          </ListSection>
          {(canOpsConsole || canAiOps) && (
            <ListSection>
              {canOpsConsole && (
                <EntryRow
                  icon={<SlidersHorizontal className="vq-icon" />}
                  label={t('admin')}
                  onClick={() => pushPage('/stub/opsConsole')}
                  testId="mine-operations"
                />
              )}
              {canAiOps && (
                <EntryRow
                  icon={<Bot className="vq-icon" />}
                  label={t('uirAiOpsTitle')}
                  onClick={() => pushPage('/ai-ops')}
                  testId="mine-ai"
                />
              )}
            </ListSection>
          )}
          <ListSection>
            <EntryRow
              icon={<Settings className="vq-icon" />}
              label={t('accountSetup')}
              onClick={() => pushPage('/settings')}
              testId="mine-settings"
            />
          </ListSection>
          <ListSection>
            <DarkModeRow />
          </ListSection>
          <ListSection>
            <EntryRow
              destructive
              centered
              chevron={false}
              label={t('logout')}
              onClick={() => void confirmSignOut()}
              testId="mine-sign-out"
            />
          </ListSection>
        </div>
      </main>
    </>
  );
}
