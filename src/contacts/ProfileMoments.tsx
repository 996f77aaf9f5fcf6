import { useTranslation } from 'react-i18next';
import { MOBILE_NS } from '@/i18n/i18n';
import { Media } from '@/media/Media';
import { pushPage } from '@/mobile/shell/frame/useNavStore';
import { EntryRow } from '@/ui/EntryRow';
import { ListSection } from '@/ui/ListSection';
import './profileMoments.css';
import { useMomentPreview } from './useMomentPreview';

const TILES = [0, 1, 2];

interface ProfileMomentsProps {
  userID: string;
  name: string;
  isSelf: boolean;
  /** strangers have it only when they show something */
  isAlwaysShown: boolean;
  /** in its place */
  hint?: string;
}

/** The way to somebody's posts, with the latest pictures. */
export function ProfileMoments({ userID, name, isSelf, isAlwaysShown, hint }: ProfileMomentsProps) {
  const { t } = useTranslation(MOBILE_NS);
  const { phase, preview, retry } = useMomentPreview(userID);
  const { hasPosts, pictures, text } = preview;
  if (!isAlwaysShown && !hasPosts) {
    return (
      hint && (
        <p className="vq-tiles__hint" data-testid="profile-stranger-hint">
          {hint}
        </p>
      )
    );
  }

  const open = () => pushPage(`/moments/user/${encodeURIComponent(userID)}`);
  const emptyText = isSelf ? t('uirMomentsSelfEmptyTitle') : t('uirMomentsFriendEmptyTitle', { name });
  const summary = text || (phase === 'success' && !hasPosts ? emptyText : undefined);
  return (
    <ListSection inset="text" testId="profile-moments">
      <EntryRow
        label={t('moments')}
        subtitle={
          summary && <span data-testid={text ? 'profile-moments-text' : 'profile-moments-empty'}>{summary}</span>
        }
        onClick={open}
      />
      {phase === 'pending' && !hasPosts && (
        <div className="vq-tiles" aria-hidden="true" data-testid="profile-moments-skeleton">
          {TILES.map((tile) => (
            <span key={tile} className="vq-skel vq-skel--rect" />
          ))}
        </div>
      )}
      {phase === 'error' && !hasPosts && (
        <EntryRow
          action
          centered
          chevron={false}
          label={t('uirMomentsLoadMoreFailed')}
          onClick={() => void retry()}
          testId="profile-moments-retry"
        />
      )}
      {pictures.length > 0 && (
        <div className="vq-tiles" data-testid="profile-moments-thumbs">
          {pictures.map((url, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a picture may have been posted twice
            <Media key={index} fill compact thumbSrc={url} label={t('moments')} onOpen={open} />
          ))}
        </div>
      )}
    </ListSection>
  );
}
