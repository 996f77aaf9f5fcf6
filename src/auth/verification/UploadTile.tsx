/*
 * Lets the person pick one picture, uploads it at once and reports the resulting file ID to the
 * parent, which owns that ID. The tile itself keeps only the local file for the preview and the
 * busy state. A generation counter ties each result to its choice, so a late answer for an older
 * file changes nothing.
 */
import { ImageOff, ImagePlus } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { createGenerationCounter } from '@/base/singleFlight';
import { useLatest } from '@/base/useLatest';
import { MOBILE_NS } from '@/i18n/i18n';
import { pickMediaWithSheet } from '@/media/pickMedia';
import { useObjectUrl } from '@/media/useObjectUrl';
import { showToast } from '@/ui/feedback';
import { Spinner } from '@/ui/Spinner';
import './uploadTile.css';
import { uploadVerificationFile } from './verificationStatus';

const PICTURE_TYPES = ['jpg', 'jpeg', 'png', 'webp'];

interface UploadTileProps {
  kind: 'license' | 'letter';
  label: string;
  hint: string;
  fileID: string;
  onChange: (fileID: string) => void;
}

/** One picture for the reviewer; the latest choice counts. */
export function UploadTile({ kind, label, hint, fileID, onChange }: UploadTileProps) {
  const { t } = useTranslation(MOBILE_NS);
  const [isBusy, setIsBusy] = useState(false);
  const [taken, setTaken] = useState<File>();
  const preview = useObjectUrl(taken);
  const [uploads] = useState(createGenerationCounter);
  // An upload may outlast several renders; this reaches the parent's newest handler, not the one
  // from the render that started it.
  const report = useLatest(onChange);

  const upload = async (file: File) => {
    const generation = uploads.bump();
    // Withdraws the former ID before the upload begins, so the parent never holds an old ID beside
    // a new picture. After a failure it stays empty and the tile returns to its first look.
    report.current('');
    setIsBusy(true);
    setTaken(file);
    const outcome = await uploadVerificationFile(file, kind);
    if (!uploads.isCurrent(generation)) return;
    setIsBusy(false);
    if (outcome.ok) {
      report.current(outcome.fileID);
    } else {
      setTaken(undefined);
      showToast(t(outcome.key), 'error');
    }
  };

  const pick = () => {
    if (isBusy) return;
    pickMediaWithSheet({
      kind: 'image',
      whitelist: PICTURE_TYPES,
      texts: { album: t('toolboxAlbum'), camera: t('toolboxCamera') },
      // Picking may yield no file, and then nothing is uploaded and the former picture stays.
      onPicked: ([file]) => file && void upload(file),
    });
  };

  // The local preview comes first. A file ID without one, as with a prefilled form, means a
  // picture exists that cannot be shown here.
  const picture = preview ? (
    <img src={preview} alt="" />
  ) : fileID ? (
    <ImageOff className="vq-icon vq-icon--panel" />
  ) : (
    <ImagePlus className="vq-icon vq-icon--panel" />
  );
  return (
    <button
      type="button"
      className="vq-upload"
      aria-busy={isBusy}
      data-state={isBusy ? 'busy' : fileID ? 'done' : 'empty'}
      data-testid={`verification-${kind}`}
      onClick={pick}
    >
      <span className="vq-upload__thumb">{isBusy ? <Spinner tone="brand" /> : picture}</span>
      <span className="vq-upload__main">
        <span>{label}</span>
        <span className="vq-upload__hint">{hint}</span>
        <span className="vq-upload__act">{t(fileID ? 'uirVerificationFormLicenseReupload' : 'verif.upload')}</span>
      </span>
    </button>
  );
}
