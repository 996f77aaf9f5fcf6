import { ChevronLeft, ChevronRight } from 'lucide-react';
import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useLatest } from '@/base/useLatest';
import { formatListTime } from '@/format/time';
import { MOBILE_NS, tMobile } from '@/i18n/i18n';
import type { ImMessage } from '@/im/types';
import { Media } from '@/media/Media';
import { bubbleKindOf } from '@/messages/registry';
import { senderDisplayName } from '@/messages/senderName';
import { renderMessageSummary, useSummaryContext } from '@/messages/summary';
import { BACK_PRIORITY, useBackHandler } from '@/mobile/shell/frame/backHandlers';
import { showOverlay } from '@/ui/feedback';
import { mergedMessagesOf, mergeTitleOf } from './cardData';
import './mergeViewer.css';

/** Receives the picture and all pictures beside it. */
type OpenPicture = (pictures: ImMessage[], picture: ImMessage) => void;

const thumbOf = ({ pictureElem }: ImMessage) =>
  pictureElem?.snapshotPicture?.url || pictureElem?.bigPicture?.url || pictureElem?.sourcePicture?.url;

const isShownPicture = (message: ImMessage) => bubbleKindOf(message) === 'image' && Boolean(thumbOf(message));

interface MergeViewerProps {
  message: ImMessage;
  onOpenImage: OpenPicture;
  onOpenNested: (message: ImMessage) => void;
}

function MergeViewer({ message, onOpenImage, onOpenNested }: MergeViewerProps) {
  const { t } = useTranslation(MOBILE_NS);
  const context = useSummaryContext();
  const messages = mergedMessagesOf(message);
  if (messages.length === 0) {
    return (
      <p className="vq-merge__empty" data-vq-role="merge-empty">
        {t('uirChatMergeForwardEmpty')}
      </p>
    );
  }

  const contentOf = (item: ImMessage) => {
    const summary = renderMessageSummary(item, context);
    if (isShownPicture(item)) {
      const { width, height } = item.pictureElem?.sourcePicture ?? {};
      const open = () => onOpenImage(messages.filter(isShownPicture), item);
      return <Media compact thumbSrc={thumbOf(item)} width={width} height={height} label={summary} onOpen={open} />;
    }
    if (bubbleKindOf(item) !== 'merge') return <p className="vq-merge__text">{summary}</p>;
    return (
      <button type="button" className="vq-merge__nested" onClick={() => onOpenNested(item)}>
        <span className="vq-cut2">{summary}</span>
        <ChevronRight className="vq-icon vq-icon--sm" />
      </button>
    );
  };
  return (
    <ul className="vq-merge">
      {messages.map((item, index) => (
        <li key={item.clientMsgID || index} className="vq-merge__row">
          <span className="vq-merge__name vq-cut">{senderDisplayName(item)}</span>
          <span className="vq-merge__time vq-num">{formatListTime(item.sendTime)}</span>
          <div className="vq-merge__content">{contentOf(item)}</div>
        </li>
      ))}
    </ul>
  );
}

interface MergeViewerStackProps {
  message: ImMessage;
  /** receives the title of the messages that are shown */
  onTitle: (title: string) => void;
  onOpenImage: OpenPicture;
}

/** Merged messages, and on top of them those merged in between. */
export function MergeViewerStack({ message, onTitle, onOpenImage }: MergeViewerStackProps) {
  const [stack, setStack] = useState([message]);
  const top = stack.at(-1) ?? message;
  const below = stack.at(-2);
  const title = mergeTitleOf(top);
  const reportTitle = useLatest(onTitle);
  useEffect(() => reportTitle.current(title), [title]);
  const goBack = () => setStack((current) => current.slice(0, -1));
  // before the overlay, which would close
  useBackHandler(BACK_PRIORITY.overlay + 1, goBack, below !== undefined);
  return (
    <>
      {below && (
        <button type="button" className="vq-merge__back" onClick={goBack}>
          <ChevronLeft className="vq-icon vq-icon--sm" />
          <span className="vq-cut">{mergeTitleOf(below)}</span>
        </button>
      )}
      <MergeViewer
        key={stack.length}
        message={top}
        onOpenImage={onOpenImage}
        onOpenNested={(nested) => setStack([...stack, nested])}
      />
    </>
  );
}

export function openMergedMessages(message: ImMessage, onOpenImage: OpenPicture): void {
  const overlay = showOverlay({
    title: tMobile('uirChatMergeForwardCard'),
    closeLabel: tMobile('uirClose'),
    narrow: 'sheet',
    content: (
      <MergeViewerStack message={message} onTitle={(title) => overlay.update({ title })} onOpenImage={onOpenImage} />
    ),
  });
}
