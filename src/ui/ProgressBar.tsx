/*
 * Draws the progress of a transfer, with an optional line of detail text. The fraction is worked
 * out from the bytes during render, then passed through `keepProgressForward` together with the
 * one shown before, which is kept in state along with its `resetKey`. An undefined fraction means
 * the indeterminate look.
 */
import { type CSSProperties, useId, useState } from 'react';
import { keepProgressForward, progressDetailText, progressFraction } from '@/format/fileSize';
import './progressBar.css';

interface ProgressBarProps {
  /** bytes */
  received?: number;
  total?: number;
  indeterminate?: boolean;
  label: string;
  showDetail?: boolean;
  error?: boolean;
  /** a new value starts a new transfer: the bar may go back to its start */
  resetKey?: string | number;
}

export function ProgressBar(props: ProgressBarProps) {
  const { received = 0, total, indeterminate = false, label, showDetail = true, error = false, resetKey } = props;
  const labelId = useId();
  const [shown, setShown] = useState<{ resetKey: typeof resetKey; fraction: number | undefined }>();
  // Under another `resetKey` the earlier fraction is dropped, so the new transfer is not held at
  // the level of the last one.
  const before = shown?.resetKey === resetKey ? shown?.fraction : undefined;
  const fraction = keepProgressForward(before, indeterminate ? undefined : progressFraction(received, total));
  // State set during render makes React render again at once; the comparison ends that loop as
  // soon as key and fraction match what is stored.
  if (!shown || shown.resetKey !== resetKey || shown.fraction !== fraction) setShown({ resetKey, fraction });

  const detail = showDetail && !indeterminate ? progressDetailText(received, total) : undefined;
  return (
    <div className="vq-prog" data-state={error ? 'error' : fraction === undefined ? 'indeterminate' : 'determinate'}>
      <span className="vq-cut" id={labelId}>
        {label}
      </span>
      <div
        className="vq-prog__track"
        role="progressbar"
        aria-labelledby={labelId}
        aria-valuemin={0}
        aria-valuemax={100}
        aria-valuenow={fraction === undefined ? undefined : Math.floor(fraction * 100)}
        aria-valuetext={detail}
        aria-invalid={error || undefined}
      >
        <i className="vq-prog__fill" style={{ '--vq-prog': fraction ?? 0 } as CSSProperties} />
      </div>
      {detail && <span className="vq-prog__detail">{detail}</span>}
    </div>
  );
}
