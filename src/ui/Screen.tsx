import { type ReactNode, useRef } from 'react';
import './screen.css';
import { useOpticalCenter } from './useOpticalCenter';

interface ScreenProps {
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

export function Screen({ children, above, footer, opticalBottomInset = 0, pad, centerIn = 'screen' }: ScreenProps) {
  const scrollerRef = useRef<HTMLDivElement>(null);
  const fillRef = useRef<HTMLDivElement>(null);
  const blockRef = useRef<HTMLDivElement>(null);
  const footerRef = useRef<HTMLDivElement>(null);
  useOpticalCenter(
    { scroller: scrollerRef, fill: fillRef, block: blockRef, footer: footerRef },
    opticalBottomInset,
    centerIn,
  );
  return (
    <div ref={scrollerRef} className="vq-sc vq-scroll" data-pad={pad}>
      {above && <div data-center-exclude="true">{above}</div>}
      <div ref={fillRef} className="vq-sc__fill">
        <div ref={blockRef} className="vq-sc__block">
          {children}
        </div>
        {footer && (
          <div ref={footerRef} className="vq-sc__foot" data-center-exclude="true">
            {footer}
          </div>
        )}
      </div>
    </div>
  );
}
