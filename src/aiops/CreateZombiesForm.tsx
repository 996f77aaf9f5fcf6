import { useRef, useState } from 'react';
import { errorTextKey } from '@/api/errorText';
import { tMobile } from '@/i18n/i18n';
import { Button } from '@/ui/Button';
import { type FormSheetHandle, showFormSheet, showToast } from '@/ui/feedback';
import { TextField, type TextFieldHandle } from '@/ui/TextField';
import { useExclusive } from '@/ui/useExclusive';
import { useTexts } from '@/ui/useTexts';
import './createZombiesForm.css';
import { onlyDigits } from './onlyDigits';
import { clampZombieBatch, parseZombieBatchCount, remainingZombieQuota, zombieQuotaLabel } from './zombieRules';
import { createZombies, useZombies } from './zombies';

function CreateZombiesForm({ onClose }: { onClose: () => void }) {
  const t = useTexts();
  const { permission } = useZombies().data ?? {};
  const { busy, run } = useExclusive();
  const remaining = remainingZombieQuota(permission);
  const max = clampZombieBatch(remaining);
  const [text, setText] = useState(max > 0 ? '1' : '0');
  const field = useRef<TextFieldHandle>(null);
  const count = parseZombieBatchCount(text, max);
  const canCreate = count !== null && max > 0;

  const submit = () =>
    run(async () => {
      if (count === null || !canCreate) return;
      try {
        const { total, warnings } = await createZombies(count);
        onClose();
        showToast(t('uirZombieCreated', { n: total, count: total }), 'success');
        if (warnings?.includes('zombieAvatarPoolInsufficient')) showToast(t('uirZombieAvatarPoolLow'), 'error');
      } catch (error) {
        console.warn('[zombies] create failed', error);
        showToast(t(errorTextKey(error, {})), 'error');
      }
    });

  const quota = zombieQuotaLabel(remaining, permission?.limitedBy);
  const hint = [t(quota.key, { n: quota.n }), remaining > max && max > 0 && t('uirZombieBatchMax', { n: max })];
  return (
    <div className="vq-aicreate" data-testid="ai-account-create">
      <div className="vq-aicreate__count">
        <TextField
          ref={field}
          label={t('uirZombieCreateCount')}
          kind="number"
          defaultValue={text}
          maxLength={2}
          counter={false}
          disabled={max === 0}
          autoFocus={max > 0}
          error={max > 0 && count === null}
          enterKeyHint="done"
          onChange={onlyDigits(field, setText)}
          onSubmit={() => void submit()}
        />
        <p className="vq-num" data-tone={canCreate ? undefined : 'warning'}>
          {hint.filter(Boolean).join(' · ')}
        </p>
      </div>
      <div className="vq-aicreate__buttons">
        <Button variant="secondary" size="lg" block onClick={onClose}>
          {t('cancel')}
        </Button>
        <Button size="lg" block disabled={!canCreate} loading={busy} onClick={() => void submit()}>
          {t('uirZombieCreateConfirm')}
        </Button>
      </div>
    </div>
  );
}

/** Asks how many AI accounts there shall be, and makes them. */
export function showCreateZombies(): void {
  const sheet: FormSheetHandle = showFormSheet({
    title: tMobile('uirZombieCreateTitle'),
    content: <CreateZombiesForm onClose={() => sheet.close()} />,
  });
}
