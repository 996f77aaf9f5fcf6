/*
 * Shows how a flow ended: an icon, a title and whatever details and buttons the caller gives, as
 * one block inside `Screen`. The tone picks the icon and is handed to the style sheet as
 * `data-tone`. Optional parts that are absent leave no empty wrapper behind, and the page holds no
 * state of its own.
 */
import { BadgeCheck, CircleCheck, CircleX, Clock, ShieldOff } from 'lucide-react';
import type { ReactNode } from 'react';
import './resultPage.css';
import { Button } from './Button';
import { ListSection } from './ListSection';
import { Screen } from './Screen';

interface ResultPageProps {
  tone: 'success' | 'pending' | 'danger' | 'brand' | 'neutral';
  title: string;
  /** under the title */
  notice?: ReactNode;
  /** in a card of its own above the rows */
  reason?: ReactNode;
  /** rows under the notice, as a rule `KeyValueRow` */
  children?: ReactNode;
  /**
   * Stands below the cards and above the buttons, in a paragraph, so it should hold inline content
   * only.
   */
  description?: ReactNode;
  /** missing where the buttons stand in a bar */
  primary?: { label: string; onClick: () => void; loading?: boolean; vqId?: string };
  /**
   * Drawn as a text button under the primary one; unlike that one it has no loading state.
   */
  secondary?: { label: string; onClick: () => void; vqId?: string };
  /**
   * Handed to `Screen`, which keeps it outside the centred block.
   */
  above?: ReactNode;
}

/**
 * Needs an entry for each `tone`, since the lookup has no fallback.
 */
const ICONS = { success: CircleCheck, pending: Clock, danger: CircleX, brand: BadgeCheck, neutral: ShieldOff };

/** The end of a flow. */
export function ResultPage(props: ResultPageProps) {
  const { tone, title, notice, reason, children, description, primary, secondary, above } = props;
  // Capitalised because JSX reads a lowercase tag as an HTML element.
  const Icon = ICONS[tone];
  return (
    <Screen above={above}>
      <div className="vq-result" data-tone={tone}>
        <span className="vq-result__icon" aria-hidden="true">
          <Icon className="vq-icon" />
        </span>
        <h2 className="vq-result__title" role="status">
          {title}
        </h2>
        {notice && <div className="vq-result__text">{notice}</div>}
        {(reason || children) && (
          <div className="vq-result__rows">
            {reason && <ListSection inset="text">{reason}</ListSection>}
            {children && <ListSection inset="text">{children}</ListSection>}
          </div>
        )}
        {description && <p className="vq-result__text">{description}</p>}
        {primary && (
          <Button size="lg" block loading={primary.loading} onClick={primary.onClick} vqId={primary.vqId}>
            {primary.label}
          </Button>
        )}
        {secondary && (
          <Button variant="text" size="lg" block onClick={secondary.onClick} vqId={secondary.vqId}>
            {secondary.label}
          </Button>
        )}
      </div>
    </Screen>
  );
}
