import { Camera } from 'lucide-react';
import type { ReactNode } from 'react';
import './pictureButton.css';
import { Spinner } from './Spinner';
import { useTexts } from './useTexts';

interface PictureButtonProps {
  label: string;
  /** another picture is on its way */
  busy: boolean;
  disabled?: boolean;
  /** a sign that the picture can be changed */
  camera?: boolean;
  testId?: string;
  onClick: () => void;
  /** the round picture */
  children: ReactNode;
}

/** The picture of a person or group, to be changed by a tap. */
export function PictureButton(props: PictureButtonProps) {
  const { label, busy, disabled = false, camera = false, testId, onClick, children } = props;
  const t = useTexts();
  return (
    <button
      type="button"
      className="vq-picbtn"
      aria-label={label}
      aria-busy={busy}
      disabled={busy || disabled}
      data-testid={testId}
      onClick={onClick}
    >
      {children}
      {busy && (
        <span className="vq-picbtn__busy" role="status" aria-label={t('feedback.busy')}>
          <Spinner tone="contrast" />
        </span>
      )}
      {camera && (
        <span className="vq-picbtn__camera">
          <Camera className="vq-icon vq-icon--xs" />
        </span>
      )}
    </button>
  );
}
