import { FileText, Info, RefreshCw, Upload } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { BUILD_INFO } from '@/base/buildInfo';
import { isAndroidShell } from '@/base/runtime';
import { diagEntries } from '@/diagnostics/diagLog';
import { MOBILE_NS, tMobile, t as tText } from '@/i18n/i18n';
import { sdkRuntime } from '@/im/imsdk';
import { usePageContext } from '@/mobile/shell/frame/pageContext';
import { pushPage } from '@/mobile/shell/frame/useNavStore';
import { checkForUpdateManually } from '@/mobile/shell/updater/updateCheck';
import { useCapabilities } from '@/store/useCapabilities';
import { Button } from '@/ui/Button';
import { copyWithToast } from '@/ui/copyWithToast';
import { EntryRow } from '@/ui/EntryRow';
import { showOverlay, showPrompt, showToast } from '@/ui/feedback';
import { CopyIcon } from '@/ui/Icons';
import { ListSection } from '@/ui/ListSection';
import { ProgressBar } from '@/ui/ProgressBar';
import { TopBar } from '@/ui/TopBar';
import { useExclusive } from '@/ui/useExclusive';
import { parseLineCount, uploadDiagLogs } from './diagUpload';
import { ShellFacts } from './ShellFacts';

const ALL_LINES = 0;
const DEFAULT_UPLOAD_LINES = '1000';

function UploadProgress({ fraction }: { fraction?: number }) {
  const { t } = useTranslation(MOBILE_NS);
  const label = t('diag.uploading');
  const isKnown = fraction !== undefined;
  return (
    <ProgressBar
      label={isKnown ? `${label} ${Math.round(fraction * 100)}%` : label}
      indeterminate={!isKnown}
      received={(fraction ?? 0) * 1000}
      total={1000}
      showDetail={false}
    />
  );
}

/** The upload goes on when its dialog is closed, and says at its end how it went. */
async function uploadWithDialog(lines: number): Promise<void> {
  const dialog = showOverlay({
    layout: 'dialog',
    title: tMobile('uirDiagnosticLogTitle'),
    content: <UploadProgress />,
    footer: (
      <Button variant="secondary" size="lg" onClick={() => dialog.close()}>
        {tMobile('cancel')}
      </Button>
    ),
    dismissible: false,
  });
  try {
    await uploadDiagLogs(lines, (fraction) => dialog.update({ content: <UploadProgress fraction={fraction} /> }));
    showToast(tMobile('uirLogUploadDone'), 'success');
  } catch (error) {
    console.warn('[diag-log] upload failed', error);
    showToast(tMobile('uirLogUploadFailed'), 'error');
  } finally {
    dialog.close();
  }
}

const askForLines = () =>
  showPrompt({
    title: tMobile('setLines'),
    inputMode: 'numeric',
    defaultValue: DEFAULT_UPLOAD_LINES,
    maxLength: 6,
    validate: (text) => (parseLineCount(text) ? null : tMobile('diag.linesInvalid')),
  });

function UploadRows() {
  const { t } = useTranslation(MOBILE_NS);
  const { busy, run } = useExclusive();
  const uploadSome = async () => {
    const lines = parseLineCount((await askForLines()) ?? '');
    if (lines) await run(() => uploadWithDialog(lines));
  };
  return (
    <>
      <EntryRow
        icon={<Upload className="vq-icon" />}
        label={t('uploadErrorLog')}
        chevron={false}
        disabled={busy}
        onClick={() => void run(() => uploadWithDialog(ALL_LINES))}
      />
      <EntryRow
        icon={<Upload className="vq-icon" />}
        label={t('uploadLogWithLine')}
        chevron={false}
        disabled={busy}
        onClick={() => void uploadSome()}
      />
    </>
  );
}

/** What support asks for: which build runs on what, and its logs. */
export default function DiagnosticLogPage() {
  const { t } = useTranslation(MOBILE_NS);
  // Coming back from the records renews their number.
  usePageContext();
  const { canUploadDiagLog } = useCapabilities();
  const version = `${t('uirAboutBrandName')} ${BUILD_INFO.version}+${BUILD_INFO.commit} · SDK ${sdkRuntime}`;

  return (
    <>
      <TopBar back title={t('uirDiagnosticLogTitle')} />
      <main className="vq-scroll">
        <div className="vq-page__pad">
          <ListSection>
            <EntryRow
              icon={<Info className="vq-icon" />}
              label={version}
              chevron={false}
              trailing={<CopyIcon className="vq-icon vq-icon--sm" aria-label={tText('placeholder.copy')} />}
              onClick={() => void copyWithToast(version)}
              testId="diag-version"
            />
          </ListSection>
          <ListSection>
            <EntryRow
              icon={<RefreshCw className="vq-icon" />}
              label={t('checkNewVersion')}
              onClick={() => void checkForUpdateManually()}
            />
            {canUploadDiagLog && <UploadRows />}
          </ListSection>
          <ListSection>
            <EntryRow
              icon={<FileText className="vq-icon" />}
              label={t('diag.localRecords')}
              value={`${diagEntries().length}`}
              onClick={() => pushPage('/diagnostic-log/records')}
              testId="diag-records"
            />
          </ListSection>
          {isAndroidShell && <ShellFacts />}
        </div>
      </main>
    </>
  );
}
