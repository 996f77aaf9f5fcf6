// before all that builds on it
import '@/styles/index.css';
import { createRoot } from 'react-dom/client';
import { readDeviceFacts } from '@/api/deviceIdentity';
import { setToastSink } from '@/api/toast';
import { BUILD_INFO } from '@/base/buildInfo';
import { installConsoleRedaction, startDiagSession } from '@/diagnostics/consoleCapture';
import { describeError, diagLog } from '@/diagnostics/diagLog';
import { setReadWatermarkLogger } from '@/diagnostics/readWatermark';
import { installStaleChunkRecovery } from '@/diagnostics/staleChunk';
import { getI18n } from '@/i18n/i18n';
import { reloadPage } from '@/im/imsdk';
import { readStoredSession } from '@/im/session/storedSession';
import { registerHeicConverter } from '@/media/heicConverter';
import { bootMark } from '@/mobile/perf/bootMark';
import { startStartupReport } from '@/mobile/perf/startupReport';
import { isReloadHeld } from '@/store/reloadHold';
import { showToast } from '@/ui/feedback';
import { App } from './App';
import { preloadFirstScreen } from './AppRoot';
import { offerPageLink, watchPageLinks } from './deepLinks';
import { registerServiceWorker } from './serviceWorkerRegistration';
import { pushThemeToShell } from './shellTheme';
import './bootLayer.css';

setToastSink(({ type, content }) => showToast(content, type === 'warning' ? 'info' : type));
startStartupReport(BUILD_INFO.commit);
bootMark('web:modules-evaluated');
installConsoleRedaction();
pushThemeToShell();
startDiagSession({ keepVerbose: import.meta.env.DEV });
setReadWatermarkLogger((line, isEmpty) => diagLog(line, isEmpty ? 'warn' : 'info'));
installStaleChunkRecovery({
  isHeld: isReloadHeld,
  reload: () => void reloadPage(),
  describe: describeError,
  log: diagLog,
});
registerHeicConverter();
offerPageLink();
watchPageLinks();
preloadFirstScreen();

async function start(): Promise<void> {
  await Promise.allSettled([readDeviceFacts(), getI18n({ onlySignIn: !readStoredSession() })]);
  const root = document.getElementById('root');
  if (root) createRoot(root).render(<App />);
}
void start();
void registerServiceWorker();
