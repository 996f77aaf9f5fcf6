import { type KeyboardEvent, useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { MomentAuthor } from '@/api/momentsApi';
import { MOBILE_NS } from '@/i18n/i18n';
import { BACK_PRIORITY, useBackHandler } from '@/mobile/shell/frame/backHandlers';
import { Button } from '@/ui/Button';
import { isPlainEnter } from '@/ui/composition';
import { showToast } from '@/ui/feedback';
import { TextField, type TextFieldHandle } from '@/ui/TextField';
import { useExclusive } from '@/ui/useExclusive';
import './commentSheet.css';
import { useMomentAuthor } from './momentsHooks';
import { momentsStore } from './momentsStore';
import { withReplyMarker } from './replyMarker';
import { endRequest, keepUnsentText, unsentText } from './unsentText';

/** graphemes */
const COMMENT_MAX = 500;

export interface CommentTarget {
  momentID: string;
  replyTo?: { commentID: string; author: MomentAuthor };
}

/** Two targets with the same key are one: what was begun there is found again. */
const keyOf = ({ momentID, replyTo }: CommentTarget) => `${momentID}.${replyTo?.commentID ?? ''}`;

/** What is being commented on; back ends it. */
export function useCommentSheet() {
  const [target, setTarget] = useState<CommentTarget>();
  useBackHandler(BACK_PRIORITY.route + 1, () => setTarget(undefined), target !== undefined);
  /** What was sent closes its own bar: the next comment may have been begun meanwhile. */
  const close = (done: CommentTarget) =>
    setTarget((current) => (current && keyOf(current) === keyOf(done) ? undefined : current));
  return { target, open: setTarget, close };
}

/** What is answered stays in sight when the bar and the keyboard take their room. */
function useAnsweredInSight({ momentID, replyTo }: CommentTarget) {
  const bar = useRef<HTMLDivElement>(null);
  const commentID = replyTo?.commentID;
  useEffect(() => {
    const card = bar.current?.parentElement?.querySelector(`[data-moment-id="${CSS.escape(momentID)}"]`);
    const answered = card?.querySelector(
      commentID ? `[data-comment-id="${CSS.escape(commentID)}"]` : '.vq-moment__acts',
    );
    const scroller = answered?.closest('.vq-scroll');
    if (!answered || !scroller) return;
    const observer = new ResizeObserver(() => answered.scrollIntoView({ block: 'nearest' }));
    observer.observe(scroller);
    return () => observer.disconnect();
  }, [momentID, commentID]);
  return bar;
}

interface CommentSheetProps {
  target: CommentTarget;
  onClose: (target: CommentTarget) => void;
}

function CommentBar({ target, onClose }: CommentSheetProps) {
  const { t } = useTranslation(MOBILE_NS);
  const { momentID, replyTo } = target;
  const { name } = useMomentAuthor(replyTo?.author);
  const bar = useAnsweredInSight(target);
  const field = useRef<TextFieldHandle>(null);
  const draftKey = keyOf(target);
  const [keptText] = useState(() => unsentText(draftKey));
  const [isBlank, setIsBlank] = useState(keptText === '');
  const { busy, run } = useExclusive();

  const send = async () => {
    const text = field.current?.getValue().trim();
    if (!text) return;
    keepUnsentText(draftKey, text);
    const isSent = await momentsStore.addComment(momentID, withReplyMarker(text, replyTo?.commentID), draftKey);
    if (isSent) endRequest(draftKey);
    const isGone = momentsStore.getState().byId[momentID] === undefined;
    // more may have been written by now
    if (isGone || (isSent && unsentText(draftKey).trim() === text)) {
      keepUnsentText(draftKey, '');
      onClose(target);
    }
    if (!isSent) showToast(t(isGone ? 'uirMomentsNotifyMomentGone' : 'uirMomentsCommentFailed'), 'error');
  };

  const sendOnEnter = (event: KeyboardEvent) => {
    if (!isPlainEnter(event.nativeEvent)) return;
    event.preventDefault();
    void run(send);
  };

  const hint = replyTo ? t('uirMomentsReplyHint', { name }) : t('uirMomentsCommentHint');
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the key is pressed in the field
    <div ref={bar} className="vq-cbar" data-vq-role="bottom-input-bar" onKeyDown={sendOnEnter}>
      <TextField
        ref={field}
        multiline
        maxRows={4}
        maxLength={COMMENT_MAX}
        unit="grapheme"
        counter={false}
        autoFocus
        defaultValue={keptText}
        enterKeyHint="send"
        placeholder={hint}
        ariaLabel={hint}
        onChange={(text) => {
          setIsBlank(!text.trim());
          keepUnsentText(draftKey, text);
        }}
      />
      <Button size="sm" loading={busy} disabled={isBlank} onClick={() => void run(send)}>
        {t('uirMomentsCommentSend')}
      </Button>
    </div>
  );
}

/** The bar at the foot of a page in which a comment is written; every target keeps what was begun there. */
export function CommentSheet({ target, onClose }: Partial<CommentSheetProps> & Pick<CommentSheetProps, 'onClose'>) {
  if (!target) return null;
  return <CommentBar key={keyOf(target)} target={target} onClose={onClose} />;
}
