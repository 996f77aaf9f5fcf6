/*
 * Shows a file message as a card and settles what must be asked or refused before the file is
 * fetched. `fileSafetyOf` makes a kind and a name out of the address and the name that was sent. A
 * tap passes these to `mayOpen` and, after a yes, calls `start`, while the download's state comes
 * back to the card as progress, failure or plain size. A file that has expired or whose address is
 * a blob gets no button.
 */
import { FileText, FileX } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { fileExtension, safeDownloadName } from '@/format/fileNames';
import { formatFileSize } from '@/format/fileSize';
import { mediaTrustOf } from '@/format/mediaOrigin';
import { resolveImageUrl } from '@/format/mediaUrl';
import { MOBILE_NS, t, tMobile } from '@/i18n/i18n';
import type { ImMessage } from '@/im/types';
import { DANGEROUS_FILE_POLICY } from '@/media/download';
import { showConfirm, showToast } from '@/ui/feedback';
import { ProgressBar } from '@/ui/ProgressBar';
import './fileMessage.css';
import { useMediaExpired } from './saveMessageMedia';
import { type FileDownload, useFileDownload } from './useFileDownload';

interface FileSafety {
  /** "blocked": dangerous, on a phone that would run it */
  kind: 'normal' | 'untrusted' | 'dangerous' | 'blocked';
  name: string;
  ext: string;
}

/** How a file that somebody sent may be opened. */
export function fileSafetyOf(
  { fileElem }: Pick<ImMessage, 'fileElem'>,
  policy: typeof DANGEROUS_FILE_POLICY = DANGEROUS_FILE_POLICY,
): FileSafety {
  const { sourceUrl = '', fileName = '' } = fileElem ?? {};
  // The address has a say in the name: one ending in `.exe` that was sent as `plan.pdf` becomes
  // `plan.exe`. The trust below is judged by this name, so the sender's wording can't hide a
  // program.
  const name = safeDownloadName(sourceUrl, fileName);
  const trust = mediaTrustOf(resolveImageUrl(sourceUrl, { use: 'original' }), name);
  // The policy changes only the dangerous kind; "untrusted" and "normal" are the same under both
  // policies.
  const kind = trust === 'dangerous' && policy === 'blocked' ? 'blocked' : trust;
  return { kind, name, ext: fileExtension(name) };
}

/** Asks before a file from a chat reaches the device; false when it must not or shall not. */
async function mayOpen({ kind, name, ext }: FileSafety): Promise<boolean> {
  const values = { name, ext };
  if (kind === 'untrusted') {
    showToast(t('fileSafety.untrusted'), 'error');
    return false;
  }
  if (kind === 'blocked') {
    const content = t('fileSafety.dangerBodyBlocked', values);
    // The answer is not read: however the dialog is closed, the file stays refused.
    await showConfirm({ title: t('fileSafety.dangerTitle'), content, okText: t('ok'), cancelText: '' });
    return false;
  }
  if (kind === 'dangerous') {
    return showConfirm({
      danger: true,
      title: t('fileSafety.dangerTitle'),
      content: t('fileSafety.dangerBodyWeb', values),
      okText: t('fileSafety.downloadAnyway'),
    });
  }
  // An ordinary file needs a yes as well.
  return showConfirm({
    title: t('fileSafety.openTitle'),
    content: t('fileSafety.openBodyMobile', values),
    okText: t('fileSafety.openOk'),
  });
}

interface FileCardProps {
  name: string;
  /** bytes */
  size: number;
  expired: boolean;
  download: FileDownload;
  /** nothing while there is no file to open yet */
  onOpen?: () => void;
}

function FileStatus({ size, expired, download }: FileCardProps) {
  const { t: translate } = useTranslation(MOBILE_NS);
  // Expiry goes before the download's state, so a running or failed download no longer shows.
  if (expired) return <span className="vq-file__size">{translate('mediaExpiredFile')}</span>;
  if (download.phase === 'downloading') {
    const { fraction } = download;
    // Without a known fraction there is no percentage to tell, and the bar only shows that
    // something is going on.
    const isKnown = fraction !== null;
    const label = isKnown
      ? translate('chatMedia.downloading', { percent: Math.round(fraction * 100) })
      : translate('chatMedia.downloadingIndeterminate');
    // The bar counts in thousandths, finer than the label: a fraction of 0.256 gives 256 of 1000
    // beside "26" percent.
    const progress = isKnown ? { received: Math.round(fraction * 1000), total: 1000 } : { indeterminate: true };
    return <ProgressBar label={label} showDetail={false} {...progress} />;
  }
  const failed = download.phase === 'failed';
  return (
    <span className="vq-file__size" data-tone={failed ? 'error' : undefined}>
      {failed ? translate('uirFileOpenFailed') : formatFileSize(size)}
    </span>
  );
}

function FileCardView(props: FileCardProps) {
  const { name, expired, download, onOpen } = props;
  const { t: translate } = useTranslation(MOBILE_NS);
  const Icon = expired ? FileX : FileText;
  const content = (
    <>
      <span className="vq-file__icon">
        <Icon className="vq-icon" />
      </span>
      <span className="vq-file__main">
        <span className="vq-file__name vq-cut2">{name || translate('file')}</span>
        <FileStatus {...props} />
      </span>
    </>
  );
  // A plain span, so that a card with nothing to open takes neither focus nor taps.
  if (expired || !onOpen) {
    return (
      <span className="vq-file" data-phase={expired ? 'expired' : download.phase}>
        {content}
      </span>
    );
  }
  return (
    <button
      type="button"
      className="vq-file"
      data-vq-role="file-body"
      data-phase={download.phase}
      aria-label={download.phase === 'downloading' ? translate('upgradeCancelDownload') : name}
      onClick={(event) => {
        // Keeps the tap from also reaching click handlers of the elements around the card, such as
        // a tappable bubble.
        event.stopPropagation();
        onOpen();
      }}
    >
      {content}
    </button>
  );
}

export function FileMessage({ message }: { message: ImMessage }) {
  const expired = useMediaExpired(message);
  const { state, start } = useFileDownload(message);
  const safety = fileSafetyOf(message);
  // The template makes text even of a missing address ("undefined"), so `startsWith` has a string
  // to work on and answers false.
  const isOnDevice = `${message.fileElem?.sourceUrl}`.startsWith('blob:');

  const open = async () => {
    // During a download the question is left out: the button is then labelled as cancelling, and
    // the tap goes straight to `start`.
    if (state.phase !== 'downloading' && !(await mayOpen(safety))) return;
    // Any other result passes without a toast.
    if ((await start()) === 'failed') showToast(tMobile('uirFileOpenFailed'), 'error');
  };
  return (
    <FileCardView
      name={safety.name}
      size={message.fileElem?.fileSize ?? 0}
      expired={expired}
      download={state}
      onOpen={isOnDevice ? undefined : () => void open()}
    />
  );
}
