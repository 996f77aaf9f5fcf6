import { Check } from 'lucide-react';
import type { ReactNode } from 'react';

/** Before the choices of a sheet: a tick for the present one, and the same room before the others. */
export const choiceMark = (isChosen: boolean): ReactNode =>
  isChosen ? <Check className="vq-icon" /> : <span className="vq-as__room" />;
