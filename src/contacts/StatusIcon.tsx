/*
 * Draws the picture of a status preset in one of three sizes. A status without a preset renders
 * nothing.
 */
import { StatusArt } from '@/ui/StatusArt';
import { statusPresetOf } from './statusPresets';

const SIZE_CLASSES = { sm: 'vq-icon vq-icon--xs', md: 'vq-icon vq-icon--sm', panel: 'vq-icon vq-icon--panel' } as const;

interface StatusIconProps {
  status: number | undefined;
  /**
   * Takes its values from the keys of SIZE_CLASSES, so a new size needs just an entry there.
   */
  size: keyof typeof SIZE_CLASSES;
}

/** The drawing of a status; nothing for somebody without one. */
export function StatusIcon({ status, size }: StatusIconProps) {
  const preset = statusPresetOf(status);
  return preset && <StatusArt name={preset.iconKey} className={SIZE_CLASSES[size]} />;
}
