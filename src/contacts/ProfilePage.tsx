import { Ellipsis, MessageCircle, Phone, UserPlus } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { callOrTell } from '@/call/callHost';
import type { CallPeer } from '@/call/callState';
import { ConnectionBar } from '@/components/ConnectionBar';
import { openSingleChat } from '@/conversations/openChat';
import { MOBILE_NS } from '@/i18n/i18n';
import { pairConversationID } from '@/im/conversationIds';
import { usePageContext, useRouteParams } from '@/mobile/shell/frame/pageContext';
import { useClosePage } from '@/mobile/shell/frame/useClosePage';
import { pushPage, switchTab, useNavStore } from '@/mobile/shell/frame/useNavStore';
import { useReturnToPage } from '@/mobile/shell/frame/useReturnToPage';
import { chatPathOf } from '@/notifications/openChatPath';
import { publicNameOf, useDisplayName } from '@/store/displayNames';
import { useUserView } from '@/store/entityViews';
import { useCapabilities } from '@/store/useCapabilities';
import { selfUserID, useUserStore } from '@/store/useUserStore';
import { useVerifiedOrg, useVerifiedPolling } from '@/store/useVerifiedStore';
import { BottomBar } from '@/ui/BottomBar';
import { Button } from '@/ui/Button';
import { IconButton } from '@/ui/IconButton';
import { ListSection } from '@/ui/ListSection';
import { TopBar } from '@/ui/TopBar';
import { useExclusive } from '@/ui/useExclusive';
import { ProfileIdentity, ProfileSkeleton } from './ProfileIdentity';
import { ProfileMoments } from './ProfileMoments';
import { OrganisationRow, PhoneRow, RemarkRow } from './ProfileRows';
import { showProfileMenu } from './profileMenu';
import { profileNames, profileParts } from './profileRules';
import { showRelationFailure } from './relationFailure';
import { useRelation } from './relationViews';
import { showVerificationCard } from './verificationCard';

interface ProfileActionProps {
  action: 'message' | 'addFriend';
  user: CallPeer;
  deleted: boolean;
}

function ProfileAction({ action, user, deleted }: ProfileActionProps) {
  const { userID } = user;
  const { t } = useTranslation(MOBILE_NS);
  const { busy, run } = useExclusive();
  const write = () =>
    void run(() => openSingleChat(userID).catch((error) => showRelationFailure('opening a chat', error)));
  return (
    <BottomBar variant="actions" plain>
      {action === 'message' && !deleted && (
        <Button
          variant="secondary"
          size="lg"
          icon={<Phone className="vq-icon" />}
          final
          onClick={() => callOrTell(user, 'audio')}
        >
          {t('uirChatVoiceCall')}
        </Button>
      )}
      {action === 'message' ? (
        <Button size="lg" icon={<MessageCircle className="vq-icon" />} loading={busy} onClick={write}>
          {t('sendMessage')}
        </Button>
      ) : (
        <Button
          size="lg"
          icon={<UserPlus className="vq-icon" />}
          onClick={() => pushPage(`/verify/friend/${encodeURIComponent(userID)}`)}
        >
          {t('addFriend')}
        </Button>
      )}
    </BottomBar>
  );
}

/** Everybody has this page: the user, friends, strangers and the official account. */
export default function ProfilePage() {
  const { t } = useTranslation(MOBILE_NS);
  const { userID, groupID } = useRouteParams();
  const { active } = usePageContext();
  const view = useUserView(userID);
  const relation = useRelation(userID, { groupID });
  const displayName = useDisplayName(userID, { groupID });
  const { canSelfBindPhone } = useCapabilities();
  const org = useVerifiedOrg(userID);
  const closePage = useClosePage();
  const { kind, deleted, blocked } = relation;
  useVerifiedPolling(userID, active);
  // the own profile may have been changed on the page that covered it
  useReturnToPage(() => {
    if (kind === 'self') void useUserStore.getState().getSelfInfoByReq();
  });

  const { nickname = '', faceURL = '' } = view ?? {};
  const parts = profileParts(relation);
  const names = profileNames(relation, {
    displayName,
    nickname,
    remark: view?.remark,
    blockedRemark: relation.remark,
  });
  const isKnown = view !== undefined || kind === 'self' || kind === 'official';
  const openOrganisation = parts.organisation && org.canOpenCard ? () => showVerificationCard(org) : undefined;
  const leaveRemoved = () => {
    closePage();
    const { tab, stacks } = useNavStore.getState();
    const chatPath = chatPathOf(pairConversationID(selfUserID(), userID));
    // the chat went with the friend
    if (stacks[tab].at(-1)?.path.startsWith(chatPath)) switchTab(tab);
  };
  const openMenu = () =>
    showProfileMenu({
      isFriend: kind === 'friend',
      userID,
      nickname: publicNameOf({ userID, nickname }),
      faceURL,
      blocked,
      onRemoved: leaveRemoved,
    });
  const hasPhone = parts.phone && canSelfBindPhone;

  return (
    <>
      <TopBar
        back
        title={t(kind === 'self' ? 'myInfo' : 'personalInfo')}
        right={
          parts.menu && (
            <IconButton label={t('uirMomentsMoreActions')} onClick={openMenu}>
              <Ellipsis className="vq-icon" />
            </IconButton>
          )
        }
        action={parts.edit ? { label: t('uirEditProfileTitle'), onClick: () => pushPage('/edit-profile') } : undefined}
      />
      {!isKnown && <ConnectionBar />}
      <main className="vq-scroll" data-testid="profile-body">
        {isKnown ? (
          <ProfileIdentity
            userID={userID}
            name={names.shownName}
            nicknameLine={names.nicknameLine}
            faceURL={faceURL}
            signature={view?.signature?.trim() ?? ''}
            status={view?.status ?? 0}
            deleted={deleted}
            verified={org.verified}
            onOpenOrganisation={openOrganisation}
            parts={parts}
          />
        ) : (
          <ProfileSkeleton />
        )}
        <div className="vq-page__pad">
          {(openOrganisation || hasPhone || parts.remark) && (
            <ListSection>
              {openOrganisation && <OrganisationRow orgName={org.orgName} onOpen={openOrganisation} />}
              {hasPhone && <PhoneRow />}
              {parts.remark && <RemarkRow userID={userID} remark={names.remark} />}
            </ListSection>
          )}
          {kind !== 'official' && (
            <ProfileMoments
              // whoever has just become a friend shows more
              key={`${kind} ${blocked}`}
              userID={userID}
              name={names.shownName}
              isSelf={kind === 'self'}
              // the server shows nothing of people who are blocked
              isAlwaysShown={kind === 'self' || (kind === 'friend' && !blocked)}
              hint={relation.canAddFriend ? t('uirProfileStrangerHint') : undefined}
            />
          )}
        </div>
      </main>
      {parts.action && (
        <ProfileAction action={parts.action} user={{ userID, nickname: names.shownName, faceURL }} deleted={deleted} />
      )}
    </>
  );
}
