import { clearProfile } from '@/api/credentials';
import { diagLog } from '@/diagnostics/diagLog';
import { takePreventiveRestore } from '@/diagnostics/preventiveRestore';
import { replayNativeSessionEnd } from '@/im/nativeEvents';
import { startShellPush } from '@/notifications/nativePush';
import {
  chatPathOf,
  openChatPath,
  openPendingConversation,
  watchPendingNavigation,
} from '@/notifications/openChatPath';
import { attachDataLayerHandlers } from './dataLayerHandlers';
import { runImLoginOnce } from './imLogin';
import { installActivityReporter } from './presenceFocus';
import { isSilenced } from './sdkGate';
import { readStoredSession } from './storedSession';
import { installWakeHandlers } from './wakeHandlers';

const NATIVE_END_RETRY_MS = 1500;

let isStarted = false;

/** Starts the IM session of the signed-in user, once per page; calls back when there is nobody to log in. */
export function startImSession(onSignInNeeded: () => void): void {
  if (isStarted) return;
  isStarted = true;
  reopenChatAfterReload();
  // The handlers stand before the login begins, which reports through them.
  attachDataLayerHandlers();
  if (readStoredSession()) {
    void runImLoginOnce();
  } else {
    clearProfile();
    onSignInNeeded();
  }
  if (!replayNativeSessionEnd()) setTimeout(replayNativeSessionEnd, NATIVE_END_RETRY_MS);
  startShellPush({ openConversation: (conversationID) => openChatPath(chatPathOf(conversationID)) });
  installWakeHandlers((_source, conversationID) => void openPendingConversation(conversationID));
  watchPendingNavigation(isSilenced);
  installActivityReporter();
}

/** Brings the person back to the chat that a reload of the page's own has closed. */
function reopenChatAfterReload(): void {
  const conversationID = takePreventiveRestore()?.conversationID;
  if (!conversationID) return;
  diagLog(`preventive restore: ${conversationID}`);
  openChatPath(chatPathOf(conversationID));
}
