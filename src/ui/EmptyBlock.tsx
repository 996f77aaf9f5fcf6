import type { ReactNode } from 'react';
import './emptyBlock.css';
import { Button } from './Button';
import { EmptyArt, type EmptyArtName } from './EmptyArt';
import { Screen } from './Screen';
import { useTexts } from './useTexts';

export interface EmptyBlockProps {
  art?: EmptyArtName;
  /** where there is no art */
  icon?: ReactNode;
  /** text keys of either pack */
  titleKey: string;
  descriptionKey?: string;
  /** placeholder values of both texts */
  values?: Record<string, string | number>;
  action?: { labelKey: string; onClick: () => void; icon?: ReactNode; vqId?: string };
  /** stands in the flow of its container instead of a screen of its own */
  inline?: boolean;
  above?: ReactNode;
  centerIn?: 'screen' | 'remaining';
}

export function EmptyBlock(props: EmptyBlockProps) {
  const { art, icon, titleKey, descriptionKey, values, action, inline, above, centerIn } = props;
  const t = useTexts();
  const block = (
    <div className="vq-empty" role="status" data-inline={inline ? 'true' : undefined}>
      {art ? <EmptyArt art={art} /> : icon && <span className="vq-empty__icon">{icon}</span>}
      <h2 className="vq-empty__title">{t(titleKey, values)}</h2>
      {descriptionKey && <p className="vq-empty__text">{t(descriptionKey, values)}</p>}
      {action && (
        <Button size="lg" icon={action.icon} onClick={action.onClick} vqId={action.vqId}>
          {t(action.labelKey)}
        </Button>
      )}
    </div>
  );
  return inline ? (
    block
  ) : (
    <Screen above={above} centerIn={centerIn}>
      {block}
    </Screen>
  );
}
