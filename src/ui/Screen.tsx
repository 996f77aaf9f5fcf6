import type { ReactNode } from 'react';

export interface ScreenProps {
  /** the block that is centred */
  children: ReactNode;
  /** above the centred block, not centred */
  above?: ReactNode;
  /** under the block, not centred */
  footer?: ReactNode;
  /** pixels at the foot of the block that do not count when it is centred */
  opticalBottomInset?: number;
  pad?: 'auth';
  /** in the whole screen, or in the space left under `above` */
  centerIn?: 'screen' | 'remaining';
}

export function Screen({ children }: ScreenProps) {
  return <div>{children}</div>;
}
