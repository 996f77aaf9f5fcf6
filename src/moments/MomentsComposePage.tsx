import { Film, Image, Lock } from 'lucide-react';
import { lazy, Suspense, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { MOBILE_NS, t as translate } from '@/i18n/i18n';
import { BACK_PRIORITY, useBackHandler } from '@/mobile/shell/frame/backHandlers';
import { useBarColors } from '@/mobile/shell/frame/barColors';
import { useClosePage } from '@/mobile/shell/frame/useClosePage';
import { useReloadHold } from '@/store/reloadHold';
import { useCapabilities } from '@/store/useCapabilities';
import { showActionSheet, showConfirm, showToast } from '@/ui/feedback';
import { InlineNotice } from '@/ui/InlineNotice';
import { ProgressBar } from '@/ui/ProgressBar';
import { TextField, type TextFieldHandle } from '@/ui/TextField';
import { TopBar } from '@/ui/TopBar';
import './momentsComposePage.css';
import { createPublication, type PublishProgress, publishErrorKey } from './publisher';
import { UploadGrid } from './UploadGrid';
import { keepUnsentText, NEW_POST, unsentText } from './unsentText';
import { useDraftMedia } from './useDraftMedia';

/** code points */
const TEXT_MAX = 1000;

/** Few people have it: its code comes when it is needed. */
const AiCommentRow = lazy(async () => ({ default: (await import('./AiCommentRow')).AiCommentRow }));

function PostingProgress({ progress }: { progress: PublishProgress | undefined }) {
  const { t } = useTranslation(MOBILE_NS);
  if (!progress) return <ProgressBar indeterminate label={t('uirComposePosting')} />;
  if (progress.kind === 'images') {
    const { done, total } = progress;
    const label = t('momentsUi.compose.progressImages', { done, total });
    return <ProgressBar showDetail={false} label={label} received={done} total={total} />;
  }
  const percent = Math.floor(progress.fraction * 100);
  const label = t('momentsUi.compose.progressVideo', { percent });
  return <ProgressBar showDetail={false} label={label} received={percent} total={100} />;
}

/** Where a post is written. Nothing of it is kept when the page is left; the words outlast an app that was closed. */
export default function MomentsComposePage() {
  const { t } = useTranslation(MOBILE_NS);
  const editor = useRef<TextFieldHandle>(null);
  const [publication] = useState(createPublication);
  const [keptText] = useState(() => unsentText(NEW_POST));
  const [hasText, setHasText] = useState(keptText !== '');
  /** the question whether to discard the post, while it is open */
  const question = useRef<Promise<boolean>>(undefined);
  const [isPosting, setIsPosting] = useState(false);
  const [progress, setProgress] = useState<PublishProgress>();
  const [errorKey, setErrorKey] = useState<string>();
  const { canAiOps } = useCapabilities();
  const [hasAiComments, setHasAiComments] = useState(true);
  const closePage = useClosePage();
  const draft = useDraftMedia();
  const { pictures, video, pendingPictures, isVideoPending } = draft;
  const isPreparing = pendingPictures > 0 || isVideoPending;
  const hasContent = hasText || pictures.length > 0 || video !== undefined;
  const mayLose = hasContent || isPreparing;
  const canPost = hasContent && !isPreparing && !isPosting;
  useBarColors({ bottom: '--vrel-bg-page' });

  const close = () => {
    keepUnsentText(NEW_POST, '');
    closePage();
  };

  const post = async () => {
    if (!canPost) return;
    setIsPosting(true);
    setErrorKey(undefined);
    setProgress(undefined);
    try {
      await publication.publish(
        {
          text: editor.current?.getValue() ?? '',
          images: pictures.map(({ media }) => media),
          video: video && { file: video.media, cover: video.cover, durationSec: video.durationSec },
          aiComment: canAiOps ? hasAiComments : undefined,
        },
        setProgress,
      );
      const isDiscarded = await question.current;
      if (isDiscarded) return;
      showToast(t('uirComposePosted'), 'success');
      close();
    } catch (error) {
      console.warn('[moments-compose] publish failed', error);
      setErrorKey(publishErrorKey(error));
      setIsPosting(false);
    }
  };

  const leave = async () => {
    if (mayLose || isPosting) {
      question.current = showConfirm({
        title: t('uirComposeDiscardTitle'),
        content: translate('moments.compose.discard.desc'),
        okText: t('uirComposeDiscardConfirm'),
        cancelText: t('uirComposeKeepEditing'),
        danger: true,
      });
      if (!(await question.current)) return editor.current?.focus();
      publication.discard();
    }
    close();
  };
  useReloadHold(mayLose || isPosting);
  useBackHandler(BACK_PRIORITY.route + 1, () => void leave(), mayLose || isPosting);

  const showAddSheet = () => {
    if (isPosting || isPreparing) return;
    showActionSheet({
      title: t('uirComposeAddMediaTitle'),
      vqId: 'moments_compose.add.sheet',
      items: [
        {
          label: t('uirComposeAddMediaPhoto'),
          icon: <Image className="vq-icon" />,
          disabled: video !== undefined,
          disabledHint: t('uirComposeMutualExclusiveHasVideo'),
          vqId: 'moments_compose.add.photo',
          onSelect: () => void draft.addPictures(),
        },
        {
          label: t('uirComposeAddMediaVideo'),
          icon: <Film className="vq-icon" />,
          disabled: pictures.length > 0,
          disabledHint: t('uirComposeMutualExclusiveHasImages'),
          vqId: 'moments_compose.add.video',
          onSelect: () => void draft.addVideo(),
        },
      ],
    });
  };

  return (
    <>
      <TopBar
        cancel={{ label: t('cancel'), onClick: () => void leave() }}
        title={t('uirComposeTitle')}
        action={{
          label: t(isPosting ? 'uirComposePosting' : 'uirComposeSubmit'),
          loading: isPosting,
          disabled: !canPost && !isPosting,
          onClick: () => void post(),
        }}
      />
      {isPosting && (
        <div className="vq-compose__prog" data-vq-role="compose-progress">
          <PostingProgress progress={progress} />
        </div>
      )}
      <main className="vq-scroll vq-compose" data-testid="moments-compose-page" data-posting={isPosting}>
        {errorKey && !isPosting && (
          <div data-vq-role="compose-error">
            <InlineNotice
              tone="danger"
              text={t(errorKey)}
              action={{ label: t('retry'), onPress: () => void post(), disabled: !canPost }}
            />
          </div>
        )}
        <TextField
          ref={editor}
          multiline
          maxRows={10}
          maxLength={TEXT_MAX}
          counter={false}
          autoFocus
          defaultValue={keptText}
          disabled={isPosting}
          placeholder={t('uirComposePlaceholder')}
          ariaLabel={t('uirComposePlaceholder')}
          onChange={(text) => {
            setHasText(text.trim() !== '');
            keepUnsentText(NEW_POST, text);
          }}
        />
        <UploadGrid draft={draft} isPosting={isPosting} hasFailed={errorKey !== undefined} onAdd={showAddSheet} />
        {canAiOps && (
          <Suspense>
            <AiCommentRow disabled={isPosting} onChange={setHasAiComments} />
          </Suspense>
        )}
        <p className="vq-compose__foot" data-vq-role="compose-friends-only">
          <Lock className="vq-icon vq-icon--sm" />
          {t('uirComposeFriendsOnly')}
        </p>
      </main>
    </>
  );
}
