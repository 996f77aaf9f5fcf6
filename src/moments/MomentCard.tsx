import { Ellipsis, Heart, Megaphone, MessageCircle } from 'lucide-react';
import { memo } from 'react';
import { useTranslation } from 'react-i18next';
import type { Moment } from '@/api/momentsApi';
import { openProfile } from '@/contacts/profilePath';
import { MOBILE_NS } from '@/i18n/i18n';
import { useVerified } from '@/store/useVerifiedStore';
import { Avatar } from '@/ui/Avatar';
import { FoldedText } from '@/ui/FoldedText';
import { showToast } from '@/ui/feedback';
import { IconButton } from '@/ui/IconButton';
import { NameWithBadge } from '@/ui/NameWithBadge';
import type { CommentTarget } from './CommentSheet';
import './momentCard.css';
import { MomentComments } from './MomentComments';
import { MomentMedia } from './MomentMedia';
import { showMomentMenu } from './momentMenu';
import { useMoment, useMomentAuthor } from './momentsHooks';
import { momentsStore } from './momentsStore';
import { useMomentAge } from './useMomentAge';

const TEXT_LINES = 6;

interface HeadProps {
  moment: Moment;
  isOwn: boolean;
  /** the author's profile can be opened */
  isTappable: boolean;
}

function MomentHead({ moment, isOwn, isTappable }: HeadProps) {
  const { t } = useTranslation(MOBILE_NS);
  const { author, createdAt } = moment;
  const { userID } = author;
  const { name, faceURL } = useMomentAuthor(author);
  const isVerified = useVerified(userID);
  const age = useMomentAge(createdAt);
  const who = (
    <>
      <Avatar size="md" id={userID} name={name} src={faceURL} />
      <span className="vq-moment__who">
        <span className="vq-moment__name">
          <NameWithBadge name={name} verified={isVerified} />
        </span>
        <span className="vq-moment__age">{age}</span>
      </span>
    </>
  );
  return (
    <header className="vq-moment__head" data-vq-role="moment-head">
      {isTappable ? (
        <button
          type="button"
          className="vq-moment__author"
          data-vq-role="moment-author"
          onClick={() => openProfile(userID)}
        >
          {who}
        </button>
      ) : (
        <div className="vq-moment__author" data-vq-role="moment-author">
          {who}
        </div>
      )}
      {isOwn && (
        <span className="vq-moment__more" data-vq-role="moment-menu">
          <IconButton label={t('uirMomentsMoreActions')} onClick={() => showMomentMenu(moment)}>
            <Ellipsis className="vq-icon" />
          </IconButton>
        </span>
      )}
    </header>
  );
}

function MomentActions({ moment, onComment }: { moment: Moment; onComment: () => void }) {
  const { t } = useTranslation(MOBILE_NS);
  const { id, liked, likeCount } = moment;
  const like = async () => {
    if ((await momentsStore.toggleLike(id)) === false) showToast(t('uirMomentsLikeFailed'), 'error');
  };
  return (
    <div className="vq-moment__acts">
      <button
        type="button"
        data-vq-role="moment-like"
        data-active={liked}
        aria-pressed={liked}
        aria-label={t(liked ? 'uirMomentsUnlike' : 'uirMomentsLike')}
        onClick={() => void like()}
      >
        <Heart className="vq-icon vq-icon--sm" />
        <span>{likeCount > 0 ? likeCount : t('uirMomentsLike')}</span>
      </button>
      <button type="button" data-vq-role="moment-comment-open" onClick={onComment}>
        <MessageCircle className="vq-icon vq-icon--sm" />
        {t('uirMomentsComment')}
      </button>
    </div>
  );
}

interface MomentCardProps {
  id: string;
  selfID: string;
  /** on somebody's own page there is nowhere to go */
  isAuthorTappable?: boolean;
  isHighlighted?: boolean;
  onComment: (target: CommentTarget) => void;
}

/** One post with everything said about it. */
export const MomentCard = memo(function MomentCard(props: MomentCardProps) {
  const { id, selfID, isAuthorTappable = true, isHighlighted = false, onComment } = props;
  const { t } = useTranslation(MOBILE_NS);
  const moment = useMoment(id);
  if (!moment) return null;
  const { author, content, pinned, interactionsDisabled } = moment;
  return (
    <article
      className="vq-moment"
      data-vq-role="moment-card"
      data-moment-id={id}
      data-pinned={pinned}
      data-highlighted={isHighlighted}
      onContextMenu={(event) => event.preventDefault()}
    >
      {pinned && (
        <p className="vq-moment__official" data-vq-role="moment-official">
          <Megaphone className="vq-icon vq-icon--xs" />
          {t('uirMomentsOfficialAnnouncement')}
        </p>
      )}
      <MomentHead moment={moment} isOwn={author.userID === selfID} isTappable={isAuthorTappable} />
      {content && (
        <FoldedText lines={TEXT_LINES} className="vq-moment__text" vqRole="moment-fulltext">
          {content}
        </FoldedText>
      )}
      <MomentMedia moment={moment} />
      {!interactionsDisabled && (
        <>
          <MomentActions moment={moment} onComment={() => onComment({ momentID: id })} />
          <MomentComments moment={moment} selfID={selfID} onComment={onComment} />
        </>
      )}
    </article>
  );
});
