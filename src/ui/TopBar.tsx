import { ChevronLeft } from 'lucide-react';
import { type ReactNode, useRef } from 'react';
import { isLeavingAsked } from '@/mobile/shell/frame/backHandlers';
import { popPage } from '@/mobile/shell/frame/useNavStore';
import './topBar.css';
import { Button } from './Button';
import { IconButton } from './IconButton';
import { useContentBelow } from './useContentBelow';
import { useTexts } from './useTexts';

interface TopBarProps {
  title?: string;
  /** a back button; it closes the page unless `onBack` is given, and asks first where something would be lost */
  back?: boolean;
  onBack?: () => void;
  /** replaces the title */
  center?: ReactNode;
  /** before the action */
  right?: ReactNode;
  /** a text button in place of the back button */
  cancel?: { label: string; onClick: () => void };
  action?: { label: string; onClick: () => void; loading?: boolean; disabled?: boolean };
  size?: 'default' | 'chat';
}

const leavePage = () => void (isLeavingAsked() || popPage());

export function TopBar({ title, back, onBack, center, right, cancel, action, size = 'default' }: TopBarProps) {
  const t = useTexts();
  const bar = useRef<HTMLElement>(null);
  const isContentBelow = useContentBelow(bar);
  return (
    <header
      ref={bar}
      className="vq-topbar"
      data-size={size}
      data-line={size === 'chat' || isContentBelow ? 'true' : undefined}
      data-center-exclude="true"
    >
      {cancel ? (
        <Button variant="text" size="sm" onClick={cancel.onClick}>
          {cancel.label}
        </Button>
      ) : (
        back && (
          <IconButton label={t('placeholder.back')} onClick={onBack ?? leavePage}>
            <ChevronLeft className="vq-icon" />
          </IconButton>
        )
      )}
      {center ? <div className="vq-topbar__center">{center}</div> : <h1 className="vq-topbar__title">{title}</h1>}
      {(right || action) && (
        <div className="vq-topbar__actions">
          {right}
          {action && (
            <Button size="sm" loading={action.loading} disabled={action.disabled} onClick={action.onClick}>
              {action.label}
            </Button>
          )}
        </div>
      )}
    </header>
  );
}
