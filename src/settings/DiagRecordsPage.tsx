import { Trash2 } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { clearDiag, diagEntries, diagText, formatDiagTime } from '@/diagnostics/diagLog';
import { MOBILE_NS, t as tText } from '@/i18n/i18n';
import { copyWithToast } from '@/ui/copyWithToast';
import { EmptyBlock } from '@/ui/EmptyBlock';
import { showConfirm } from '@/ui/feedback';
import { IconButton } from '@/ui/IconButton';
import { CopyIcon } from '@/ui/Icons';
import { TopBar } from '@/ui/TopBar';
import './diagRecordsPage.css';

/** What the app has noted about its own health, as it stood when the page was opened. */
export default function DiagRecordsPage() {
  const { t } = useTranslation(MOBILE_NS);
  const [entries, setEntries] = useState(() => diagEntries().reverse());
  const isEmpty = entries.length === 0;

  const clear = async () => {
    const isSure = await showConfirm({
      title: t('diag.clearTitle'),
      content: t('diag.clearBody'),
      okText: tText('clear'),
      danger: true,
    });
    if (!isSure) return;
    clearDiag();
    setEntries([]);
  };
  const tip = <p className="vq-diag__tip">{tText('placeholder.diagLogPrivacyTip')}</p>;

  return (
    <>
      <TopBar
        back
        title={t('diag.localRecords')}
        right={
          <>
            <IconButton label={t('diag.copyAllA11y')} disabled={isEmpty} onClick={() => void copyWithToast(diagText())}>
              <CopyIcon className="vq-icon" />
            </IconButton>
            <IconButton label={t('diag.clearA11y')} disabled={isEmpty} onClick={() => void clear()}>
              <Trash2 className="vq-icon" />
            </IconButton>
          </>
        }
      />
      {isEmpty ? (
        <EmptyBlock titleKey="diag.empty" above={tip} />
      ) : (
        <main className="vq-scroll">
          {tip}
          <ol className="vq-diag">
            {entries.map(({ ts, level, msg }, index) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: the list never changes its order
              <li key={index} data-level={level}>
                <time>{formatDiagTime(ts)}</time> {msg}
              </li>
            ))}
          </ol>
        </main>
      )}
    </>
  );
}
