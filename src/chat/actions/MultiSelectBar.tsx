import { Bookmark, Forward, Layers, type LucideIcon, Trash2 } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { MOBILE_NS } from '@/i18n/i18n';
import { showToast } from '@/ui/feedback';
import type { Forwardability } from './forwardability';
import './multiSelectBar.css';

interface MultiSelectBarProps {
  /** how many messages are selected */
  count: number;
  forwardability: Forwardability;
  onForward: () => void;
  onMergeForward: () => void;
  onCollect: () => void;
  onDelete: () => void;
}

const DENIED_KEYS = { deniedVoice: 'uirForwardBlockedVoice', deniedType: 'uirForwardBlockedType' } as const;

interface ActionProps {
  Icon: LucideIcon;
  labelKey: string;
  danger?: boolean;
  disabled: boolean;
  /** looks disabled, but a tap says why */
  refused?: boolean;
  onClick: () => void;
}

function Action({ Icon, labelKey, danger, disabled, refused, onClick }: ActionProps) {
  const { t } = useTranslation(MOBILE_NS);
  return (
    <button
      type="button"
      data-danger={danger ? 'true' : undefined}
      data-refused={refused ? 'true' : undefined}
      aria-disabled={refused}
      disabled={disabled}
      onClick={onClick}
    >
      <Icon className="vq-icon" />
      <span className="vq-cut2">{t(labelKey)}</span>
    </button>
  );
}

/** Stands in the place of the composer while messages are selected. */
export function MultiSelectBar(props: MultiSelectBarProps) {
  const { count, forwardability, onForward, onMergeForward, onCollect, onDelete } = props;
  const { t } = useTranslation(MOBILE_NS);
  const isNone = count === 0;
  const refusal = !isNone && forwardability !== 'allowed' ? DENIED_KEYS[forwardability] : undefined;
  const orRefuse = (forward: () => void) => (refusal ? () => showToast(t(refusal), 'error') : forward);
  const forwarding = { disabled: isNone, refused: refusal !== undefined };
  return (
    <footer className="vq-selbar" data-vq-role="select-bar">
      <Action Icon={Forward} labelKey="uirChatMenuForward" {...forwarding} onClick={orRefuse(onForward)} />
      <Action Icon={Layers} labelKey="uirChatMergeForward" {...forwarding} onClick={orRefuse(onMergeForward)} />
      <Action Icon={Bookmark} labelKey="collectMessage" disabled={isNone} onClick={onCollect} />
      <Action Icon={Trash2} labelKey="delete" danger disabled={isNone} onClick={onDelete} />
    </footer>
  );
}
