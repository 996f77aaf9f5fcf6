export interface ProgressBarProps {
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

export function ProgressBar(_props: ProgressBarProps) {
  return null;
}
