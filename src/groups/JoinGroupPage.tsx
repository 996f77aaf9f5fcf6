import { CircleX, CloudOff, RotateCw } from 'lucide-react';
import { useCallback, useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { NETWORK_TEXT_KEY } from '@/api/errorText';
import { useSessionPhase } from '@/auth/useSessionPhaseStore';
import { useRetryOnReconnect } from '@/base/useRetryOnReconnect';
import { showRelationFailure } from '@/contacts/relationFailure';
import { openGroupConversation } from '@/conversations/openChat';
import { isBlankName } from '@/format/text';
import { MOBILE_NS } from '@/i18n/i18n';
import { useRouteParams } from '@/mobile/shell/frame/pageContext';
import { useClosePage } from '@/mobile/shell/frame/useClosePage';
import { useGroupView } from '@/store/entityViews';
import { groupErrorKey } from '@/store/groupErrors';
import { joinGroupByInviteLink, resolveGroupInviteLink } from '@/store/inviteLinks';
import { unansweredInvite } from '@/store/unansweredInvite';
import { Avatar } from '@/ui/Avatar';
import { Button } from '@/ui/Button';
import { EmptyBlock } from '@/ui/EmptyBlock';
import { showToast } from '@/ui/feedback';
import { Screen } from '@/ui/Screen';
import { Spinner } from '@/ui/Spinner';
import { TopBar } from '@/ui/TopBar';
import { useExclusive } from '@/ui/useExclusive';
import './joinGroupPage.css';

/** Where an invitation leads. */
type Invitation =
  | { state: 'loading' }
  | { state: 'refused'; textKey: string }
  | { state: 'open'; groupID: string }
  | { state: 'member'; groupID: string };

async function readInvitation(token: string): Promise<Invitation> {
  try {
    const { groupID, alreadyMember, joinable } = await resolveGroupInviteLink(token);
    if (alreadyMember) return { state: 'member', groupID };
    return joinable ? { state: 'open', groupID } : { state: 'refused', textKey: 'groupJoinDisabled' };
  } catch (error) {
    console.warn('[groups] reading an invitation failed', error);
    return { state: 'refused', textKey: groupErrorKey(error, 'inviteLinkInvalid') };
  }
}

const isUnansweredInvitation = (invitation: Invitation) =>
  invitation.state === 'refused' && invitation.textKey === NETWORK_TEXT_KEY;

function useInvitation(token: string): [Invitation, retry: () => void] {
  const isSignedIn = useSessionPhase().phase.kind === 'ready';
  const [invitation, setInvitation] = useState<Invitation>({ state: 'loading' });
  const [attempt, setAttempt] = useState(0);
  // biome-ignore lint/correctness/useExhaustiveDependencies: every attempt asks anew
  useEffect(() => {
    if (!isSignedIn) return;
    let isCurrent = true;
    setInvitation({ state: 'loading' });
    unansweredInvite.note(token);
    void readInvitation(token).then((read) => {
      if (!isCurrent) return;
      if (!isUnansweredInvitation(read)) unansweredInvite.settle();
      setInvitation(read);
    });
    return () => {
      isCurrent = false;
      unansweredInvite.settle();
    };
  }, [token, isSignedIn, attempt]);
  return [invitation, useCallback(() => setAttempt((count) => count + 1), [])];
}

interface InvitationCardProps {
  groupID: string;
  busy: boolean;
  onJoin: () => void;
}

function InvitationCard({ groupID, busy, onJoin }: InvitationCardProps) {
  const { t } = useTranslation(MOBILE_NS);
  const { groupName = '', faceURL, memberCount = 0 } = useGroupView(groupID) ?? {};
  return (
    <Screen>
      <div className="vq-join" data-testid="join-card">
        <Avatar id={groupID} name={groupName} src={faceURL} isGroup size="xl" />
        <h1 className="vq-join__name">{isBlankName(groupName) ? t('uirInviteToGroup') : groupName}</h1>
        {memberCount > 0 && (
          <p className="vq-join__count">{t('uirChatMembers', { v1: memberCount, count: memberCount })}</p>
        )}
        <Button size="lg" loading={busy} final onClick={onJoin}>
          {t('joinGroupNow')}
        </Button>
      </div>
    </Screen>
  );
}

/** What a group's invitation card or link opens. */
export default function JoinGroupPage() {
  const { t } = useTranslation(MOBILE_NS);
  const { token } = useRouteParams();
  const [invitation, retry] = useInvitation(token);
  useRetryOnReconnect(isUnansweredInvitation(invitation), retry);
  const { busy, run } = useExclusive();
  const closePage = useClosePage();

  const enter = useCallback(
    (groupID: string) => {
      // The chat is in the list, whatever went wrong.
      if (closePage()) openGroupConversation(groupID).catch(() => {});
    },
    [closePage],
  );
  const memberOf = invitation.state === 'member' ? invitation.groupID : '';
  useEffect(() => {
    if (memberOf) enter(memberOf);
  }, [memberOf, enter]);

  const join = () =>
    void run(async () => {
      try {
        const { groupID, alreadyMember } = await joinGroupByInviteLink(token);
        if (!alreadyMember) showToast(t('joinGroupSuccess'), 'success');
        enter(groupID);
      } catch (error) {
        showRelationFailure('joining', error, { fallback: 'addFailed' });
      }
    });

  const body = () => {
    if (invitation.state === 'open') return <InvitationCard groupID={invitation.groupID} busy={busy} onJoin={join} />;
    if (invitation.state !== 'refused') {
      return (
        <div className="vq-join__wait" role="status" aria-label={t('ui.loading')}>
          <Spinner />
        </div>
      );
    }
    const block = isUnansweredInvitation(invitation)
      ? { icon: <CloudOff />, action: { labelKey: 'retry', icon: <RotateCw className="vq-icon" />, onClick: retry } }
      : { icon: <CircleX />, action: { labelKey: 'determine', onClick: closePage } };
    return <EmptyBlock titleKey={invitation.textKey} {...block} />;
  };

  return (
    <>
      <TopBar back />
      {body()}
    </>
  );
}
