import { useTranslation } from 'react-i18next';
import { MOBILE_NS } from '@/i18n/i18n';
import { Avatar } from '@/ui/Avatar';
import { copyWithToast } from '@/ui/copyWithToast';
import { CopyIcon } from '@/ui/Icons';
import { NameWithBadge } from '@/ui/NameWithBadge';
import { Skeleton } from '@/ui/Skeleton';
import { openAvatarViewer } from './avatarViewer';
import { presenceLine, useOperatorPresence } from './operatorPresence';
import './profilePage.css';
import type { ProfileParts } from './profileRules';
import { StatusChip } from './StatusChip';
import { StatusSetButton } from './StatusSheet';

function PresenceLine({ userID }: { userID: string }) {
  const { t } = useTranslation(MOBILE_NS);
  const presence = useOperatorPresence(userID);
  if (!presence) return null;
  return (
    <p className="vq-ident__line" data-testid="profile-admin-line" data-online={presence.online}>
      <i className="vq-ident__dot" />
      <span>{presenceLine(t(presence.online ? 'online' : 'offline'), presence)}</span>
    </p>
  );
}

interface ProfileIdentityProps {
  userID: string;
  name: string;
  nicknameLine: string;
  faceURL: string;
  signature: string;
  status: number;
  deleted: boolean;
  verified: boolean;
  /** absent when there is no organisation to show */
  onOpenOrganisation?: () => void;
  parts: ProfileParts;
}

/** Who the person is. */
export function ProfileIdentity(props: ProfileIdentityProps) {
  const { userID, name, nicknameLine, faceURL, signature, status, deleted, verified, parts } = props;
  const { t } = useTranslation(MOBILE_NS);
  return (
    <section className="vq-ident" data-testid="profile-identity">
      <button
        type="button"
        className="vq-ident__picture"
        aria-label={name}
        disabled={!parts.picture || !faceURL}
        onClick={() => void openAvatarViewer(faceURL)}
      >
        <Avatar id={userID} name={name} src={faceURL} deleted={deleted} size="profile" />
      </button>
      <h2 className="vq-ident__name" data-testid="profile-name">
        <NameWithBadge
          name={name}
          maxLines={2}
          size="md"
          verified={verified && !deleted}
          onBadgeClick={props.onOpenOrganisation}
        />
      </h2>
      {nicknameLine && (
        <p className="vq-ident__line vq-cut" data-testid="profile-nick-line">
          {t('search.nicknameLine', { name: nicknameLine })}
        </p>
      )}
      <PresenceLine userID={userID} />
      {parts.signature && signature && (
        <p className="vq-ident__sign vq-cut2" data-testid="profile-signature">
          {signature}
        </p>
      )}
      <div className="vq-ident__chips">
        {parts.ownStatus && <StatusSetButton />}
        {parts.status && <StatusChip status={status} />}
        {parts.userID && (
          <button
            type="button"
            className="vq-status"
            data-plain="true"
            data-testid="profile-id"
            onClick={() => void copyWithToast(userID)}
          >
            <span className="vq-cut">{t('uirMineUserIDLine', { v1: userID })}</span>
            <CopyIcon className="vq-icon vq-icon--xs" />
          </button>
        )}
      </div>
    </section>
  );
}

/** Holds the place of somebody who is still being looked up. */
export const ProfileSkeleton = () => (
  <section className="vq-ident" aria-hidden="true" data-testid="profile-skeleton">
    <Skeleton shape="circle" avatar="profile" />
    <span className="vq-ident__name" data-loading="true">
      <Skeleton shape="text" width={0.5} />
    </span>
    <Skeleton shape="text" width={0.35} />
  </section>
);
