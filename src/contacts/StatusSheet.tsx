/*
 * Shows the user's own status as a button and opens a sheet in which it can be chosen, given a
 * duration or cleared. The button passes the valid current status to the sheet, which keeps its
 * own draft of preset and expiry until the user saves. Saving goes through saveOwnStatus, then a
 * toast appears and the sheet closes. The button reads the status from useSelfInfo, not from the
 * sheet.
 */
import { Plus } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { serverNow } from '@/base/serverClock';
import { MOBILE_NS, tMobile } from '@/i18n/i18n';
import { useSelfInfo } from '@/store/entityViews';
import { Button } from '@/ui/Button';
import { ChoiceChips } from '@/ui/ChoiceChips';
import { type FormSheetHandle, showFormSheet, showToast } from '@/ui/feedback';
import { useExclusive } from '@/ui/useExclusive';
import { saveOwnStatus } from './ownStatus';
import { showRelationFailure } from './relationFailure';
import { SelectGrid } from './SelectGrid';
import { StatusIcon } from './StatusIcon';
import './statusChip.css';
import './statusSheet.css';
import {
  expiryTimeOf,
  STATUS_EXPIRY_CHOICES,
  STATUS_PRESETS,
  type StatusExpiry,
  validStatusPresetID,
} from './statusPresets';

interface StatusSheetProps {
  current: number | undefined;
  /**
   * A function and not the handle itself, because the content is created before showFormSheet has
   * returned the handle.
   */
  sheet: () => FormSheetHandle;
}

function StatusSheet({ current, sheet }: StatusSheetProps) {
  const { t } = useTranslation(MOBILE_NS);
  // Starts from current and is independent afterwards. Tapping the chosen cell again sets it to
  // undefined, which stands for no status.
  const [preset, setPreset] = useState(current);
  const [expiry, setExpiry] = useState<StatusExpiry>('24h');
  const { busy, run } = useExclusive();

  const save = () =>
    void run(async () => {
      // Tells the sheet about the running save; the busy flag of useExclusive covers the controls
      // inside it.
      sheet().setBusy(true);
      try {
        // An undefined preset is sent as 0, and saveOwnStatus then sets the expiry to 0 too,
        // whatever chip is selected. For a real preset the expiry is counted from the server's
        // clock, so a wrong clock on the device does not shift it.
        await saveOwnStatus({ status: preset ?? 0, statusExpireAt: expiryTimeOf(expiry, serverNow()) });
        showToast(t(preset ? 'status.savedToast' : 'status.clearedToast'), 'success');
        sheet().close();
      } catch (error) {
        showRelationFailure('saving the status', error);
        // The sheet stays open after a failure, so its busy state must be taken back; on success
        // it is closed instead.
        sheet().setBusy(false);
      }
    });

  // The expiry chips need a preset, since a cleared status has no duration. The save button is
  // disabled when there is neither a preset nor a current status; with a current one and no preset
  // it stays usable, because that is how a status is cleared.
  return (
    <div className="vq-statussheet" data-testid="status-sheet">
      <header className="vq-statussheet__head">
        <h2 className="vq-statussheet__title" data-vq="status.sheet_title">
          {t('status.sheetTitle')}
        </h2>
        <p className="vq-statussheet__hint" data-vq="status.clear_hint">
          {preset && t(`status.clearHint.${expiry}`)}
        </p>
      </header>
      <SelectGrid
        label={t('status.sheetTitle')}
        vqId="status.preset_grid"
        value={preset}
        onChange={setPreset}
        disabled={busy}
        items={STATUS_PRESETS.map(({ id }) => ({
          value: id,
          label: t(`status.preset.${id}`),
          icon: <StatusIcon status={id} size="panel" />,
          testId: `status-preset-${id}`,
        }))}
      />
      <ChoiceChips
        ariaLabel={t('status.expireGroupLabel')}
        vqId="status.expire_group"
        value={expiry}
        onChange={setExpiry}
        disabled={busy || !preset}
        items={STATUS_EXPIRY_CHOICES.map((choice) => ({
          value: choice,
          label: t(`status.expire.${choice}`),
          vqId: `status.expire_${choice}`,
        }))}
      />
      <Button size="lg" block loading={busy} disabled={!preset && !current} onClick={save} vqId="status.save">
        {t('status.save')}
      </Button>
    </div>
  );
}

/** Lets the user say what they are doing, and for how long. */
function openStatusSheet(current: number | undefined): void {
  // The arrow function reads handle when it is called. Passing handle directly would throw, as the
  // constant has no value until showFormSheet returns.
  const handle = showFormSheet({
    ariaLabel: tMobile('status.sheetTitle'),
    content: <StatusSheet current={current} sheet={() => handle} />,
  });
}

/** The user's own status on their profile. */
export function StatusSetButton() {
  const { t } = useTranslation(MOBILE_NS);
  const id = validStatusPresetID(useSelfInfo().status);
  return (
    <button
      type="button"
      className="vq-status"
      data-has-status={id !== undefined}
      data-testid="status-set-button"
      onClick={() => openStatusSheet(id)}
    >
      {id ? <StatusIcon status={id} size="md" /> : <Plus className="vq-icon vq-icon--sm" />}
      <span className="vq-cut">{t(id ? `status.preset.${id}` : 'status.setAction')}</span>
    </button>
  );
}
