import type { ReactNode } from 'react';
import { FieldFeedback, FieldFrame } from '@/ui/FieldFrame';

interface AuthFieldProps {
  /** what the control names as its `errorId` */
  bandId: string;
  /** '' while nothing is wrong */
  error: string;
  /** shown while nothing is wrong */
  hint?: string;
  children: ReactNode;
}

/** A control with the line under it. */
export function AuthField({ bandId, error, hint, children }: AuthFieldProps) {
  const tone = error || hint === undefined ? 'error' : 'hint';
  return <FieldFrame band={<FieldFeedback id={bandId} text={error || hint} tone={tone} />}>{children}</FieldFrame>;
}
