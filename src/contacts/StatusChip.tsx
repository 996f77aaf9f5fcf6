/*
 * Shows a person's status as an icon with its translated name. The raw number passes through
 * validStatusPresetID first, and without a valid id neither is drawn.
 */
import { useTranslation } from 'react-i18next';
import { MOBILE_NS } from '@/i18n/i18n';
import { StatusIcon } from './StatusIcon';
import './statusChip.css';
import { validStatusPresetID } from './statusPresets';

/** What somebody says that they are doing. */
export function StatusChip({ status }: { status: number }) {
  const { t } = useTranslation(MOBILE_NS);
  // The translation key is built from this id, so it must be a checked one.
  const id = validStatusPresetID(status);
  return (
    id && (
      <span className="vq-status" data-testid="profile-status">
        <StatusIcon status={id} size="md" />
        <span className="vq-cut">{t(`status.preset.${id}`)}</span>
      </span>
    )
  );
}
