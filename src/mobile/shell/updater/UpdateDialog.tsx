/*
 * Shows the dialog for one update and connects it to the update machine, the phone's plugin and
 * the browser. Each opening creates its own small store: the machine writes its state there, and
 * body and footer draw themselves from it. Buttons call the machine or the handlers built in
 * openUpdateDialog, never the store directly. A forced update has no way to ignore, postpone or
 * dismiss it. When the overlay goes away, the machine is disposed and the resume listener is
 * removed, so nothing outlives the dialog.
 */
import { useTranslation } from 'react-i18next';
import { create, type StoreApi, type UseBoundStore } from 'zustand';
import { onAppResume } from '@/base/appLifecycle';
import { type UpdateInfo, VrelUpdate } from '@/base/plugins';
import { isAndroidShell } from '@/base/runtime';
import { delay } from '@/base/timers';
import { MOBILE_NS, tMobile } from '@/i18n/i18n';
import { Button } from '@/ui/Button';
import { showOverlay } from '@/ui/feedback';
import { InlineNotice } from '@/ui/InlineNotice';
import { ProgressBar } from '@/ui/ProgressBar';
import './updateDialog.css';
import {
  createUpdateMachine,
  isUpdateBusy,
  type UpdateDeps,
  type UpdateFailure,
  type UpdateMachine,
  type UpdateState,
} from './updateMachine';
import { versionKeyOf, writeIgnoredVersion } from './updateStorage';

/** From the second failure on the browser is offered as another way. */
const FAILURES_BEFORE_BROWSER = 2;

/**
 * Typed as a full Record, so a new kind of failure does not compile until it has a text here.
 */
const FAILURE_KEYS: Record<UpdateFailure, string> = {
  network: 'upgradeDownloadFailed',
  integrity: 'upgradeVerifyFailed',
  storage: 'upgradeStorageFailed',
  install: 'upgradeInstallFailed',
  unsupported: 'upgradeUnsupported',
};

/**
 * Ties the machine to the plugin. Cancelling and opening the settings are not awaited and swallow
 * their errors, while download, canInstall and install let theirs through, because the machine
 * turns them into states.
 */
const deps: UpdateDeps = {
  supported: isAndroidShell,
  async download(file, onProgress) {
    // Registered before the download begins so that the first progress events are not missed, and
    // removed in the finally block after success and failure alike.
    const listener = await VrelUpdate.addListener('downloadProgress', ({ received, total }) =>
      onProgress(received, total),
    );
    try {
      return (await VrelUpdate.download(file)).path;
    } finally {
      void listener.remove();
    }
  },
  cancel: () => void VrelUpdate.cancel().catch(() => {}),
  canInstall: async () => (await VrelUpdate.canInstall()).allowed,
  openInstallSettings: () => void VrelUpdate.openInstallSettings().catch(() => {}),
  install: async (path, sha256) => {
    await VrelUpdate.install({ path, sha256 });
  },
  wait: delay,
  log: (message) => console.warn(`[upgrade] ${message}`),
};

/**
 * Kept outside React so that the machine's callback can write to it without a component.
 */
interface DialogState {
  update: UpdateState;
  isOpeningBrowser: boolean;
  /**
   * Stands beside the machine's state because opening the browser is no step of the machine. A new
   * try or any change of the machine clears it.
   */
  hasBrowserFailed: boolean;
}

interface DialogParts {
  useDialog: UseBoundStore<StoreApi<DialogState>>;
  machine: UpdateMachine;
  notes: string;
  /** missing where the person may not */
  ignore?: () => void;
  later?: () => void;
  openBrowser: () => void;
}

/**
 * Only the first two letters of the language count, so "en-US" looks up "en". An empty translation
 * falls through to the plain notes, and empty notes to a standard text.
 */
const notesOf = ({ notes, notes_i18n: translated }: UpdateInfo): string => {
  const language = (document.documentElement.lang || navigator.language || 'zh').slice(0, 2);
  return translated?.[language] || notes || tMobile('update.noNotes');
};

function FailureNotice({ useDialog, openBrowser }: DialogParts) {
  const { t } = useTranslation(MOBILE_NS);
  const { update, isOpeningBrowser, hasBrowserFailed } = useDialog();
  const failure = update.phase === 'failed' ? update.failure : null;
  if (!failure && !hasBrowserFailed) return null;
  // An unsupported update is left out because the footer's main button opens the browser in that
  // case already.
  const offersBrowser = failure && failure !== 'unsupported' && update.failedAttempts >= FAILURES_BEFORE_BROWSER;
  return (
    <>
      <InlineNotice
        tone="danger"
        text={t(hasBrowserFailed || !failure ? 'uirUpgradeOpenFailed' : FAILURE_KEYS[failure])}
      />
      {failure === 'install' && <p className="vq-upd__hint">{t('upgradeInstallBlockedHint')}</p>}
      {offersBrowser && (
        <Button variant="text" size="sm" disabled={isOpeningBrowser} onClick={openBrowser}>
          {t('upgradeUseBrowser')}
        </Button>
      )}
    </>
  );
}

function UpdateProgress({ useDialog }: DialogParts) {
  const { t } = useTranslation(MOBILE_NS);
  const { phase, received, total } = useDialog(({ update }) => update);
  switch (phase) {
    case 'downloading':
      // The machine holds null for an unknown size, whereas the bar gets undefined, as if the prop
      // were not given.
      return <ProgressBar label={t('upgradeDownloading')} received={received} total={total ?? undefined} />;
    case 'verifying':
      return <ProgressBar label={t('upgradeVerifying')} indeterminate showDetail={false} />;
    case 'needsPermission':
      return (
        <div>
          <p>{t('upgradeNeedInstallPermission')}</p>
          <p className="vq-upd__hint">{t('upgradeInstallBlockedHint')}</p>
        </div>
      );
    case 'readyToInstall':
      return <p>{t('upgradeReadyToInstall')}</p>;
    default:
      return null;
  }
}

function UpdateDialogBody(parts: DialogParts) {
  const { t } = useTranslation(MOBILE_NS);
  // Selecting just the boolean keeps the notes from being drawn again with every progress event.
  const isIdle = parts.useDialog(({ update }) => update.phase === 'idle');
  return (
    <div className="vq-upd">
      <UpdateProgress {...parts} />
      <FailureNotice {...parts} />
      <section className="vq-upd__news">
        <h3>{t('upgradeDescription')}</h3>
        {parts.notes}
      </section>
      {isIdle && parts.ignore && (
        <Button variant="text" size="sm" onClick={parts.ignore}>
          {t('upgradeIgnore')}
        </Button>
      )}
    </div>
  );
}

function UpdateDialogFooter({ useDialog, machine, later, openBrowser }: DialogParts) {
  const { t } = useTranslation(MOBILE_NS);
  const { update, isOpeningBrowser } = useDialog();
  const { phase, failure } = update;
  // Returning early here also takes "downloading" out of the phase type, which is why the table
  // below needs no entry for it.
  if (phase === 'downloading') {
    return (
      <Button variant="secondary" size="lg" onClick={machine.cancel}>
        {t('upgradeCancelDownload')}
      </Button>
    );
  }
  const start = () => void machine.start();
  // One main button for each remaining phase. While verifying it does nothing and shows as
  // loading. A failed update is normally started again, but an unsupported one would fail the same
  // check each time, so it leads to the browser.
  const main = {
    idle: { labelKey: 'upgradeNow', onClick: start },
    verifying: { labelKey: 'upgradeInstall', onClick: () => {} },
    needsPermission: { labelKey: 'permissionOpenSettings', onClick: machine.openInstallPermissionSettings },
    readyToInstall: { labelKey: 'upgradeInstall', onClick: () => void machine.installAgain() },
    failed:
      failure === 'unsupported'
        ? { labelKey: 'upgradeUseBrowser', onClick: openBrowser }
        : { labelKey: 'upgradeRetry', onClick: start },
  }[phase];
  // The browser can also be opened from the body's notice after other failures; the retry button
  // does not show as loading then.
  const isBusy = phase === 'verifying' || (failure === 'unsupported' && isOpeningBrowser);
  return (
    <>
      {later && phase !== 'verifying' && (
        <Button variant="secondary" size="lg" onClick={later}>
          {t('upgradeLater')}
        </Button>
      )}
      <Button size="lg" loading={isBusy} onClick={main.onClick}>
        {t(main.labelKey)}
      </Button>
    </>
  );
}

interface UpdateDialogOptions {
  /** the person asked for it: there is nothing to ignore */
  manual: boolean;
  /**
   * Runs before the overlay is closed, so the caller knows of the postponement by the time onGone
   * arrives.
   */
  onLater: () => void;
  /** however the dialog went away */
  onGone: () => void;
}

/** Offers an update of the phone shell's package and sees it through to the system's installer. */
export function openUpdateDialog(info: UpdateInfo, { manual, onLater, onGone }: UpdateDialogOptions): void {
  const { force, url, sha256 } = info;
  const useDialog = create<DialogState>()(() => ({
    update: { phase: 'idle', received: 0, total: null, failure: null, failedAttempts: 0 },
    isOpeningBrowser: false,
    hasBrowserFailed: false,
  }));
  // The callback uses the overlay that is declared further down. That works because the machine
  // reports nothing on creation, only after it has been started, and by then the overlay exists.
  // Calling start before showOverlay would throw.
  const machine = createUpdateMachine({ url, sha256 }, deps, (update) => {
    useDialog.setState({ update, hasBrowserFailed: false });
    // A busy dialog can't be dismissed by accident, as that would dispose the machine and cancel
    // the download. Once the work pauses, fails or is done, an unforced one can be dismissed
    // again.
    overlay.update({ dismissible: !force && !isUpdateBusy(update) });
  });
  // The person may come back from the settings with the permission granted, and the machine then
  // goes on without another tap.
  const stopListening = onAppResume(() => void machine.onResumed());

  const openBrowser = async () => {
    useDialog.setState({ isOpeningBrowser: true, hasBrowserFailed: false });
    try {
      await VrelUpdate.openInBrowser({ url });
      useDialog.setState({ isOpeningBrowser: false });
      // A forced update keeps its dialog even though the browser has taken over.
      if (!force) overlay.close();
    } catch (error) {
      console.warn('[upgrade] open browser failed', error);
      useDialog.setState({ isOpeningBrowser: false, hasBrowserFailed: true });
    }
  };
  // Does the work first and then closes, so the choice is recorded before onGone runs.
  const closeAfter = (work: () => void) => () => {
    work();
    overlay.close();
  };
  // Leaving out ignore or later removes its button. Ignoring stores the key of this version, and
  // only for an offer that is neither manual nor forced.
  const parts: DialogParts = {
    useDialog,
    machine,
    notes: notesOf(info),
    ignore: manual || force ? undefined : closeAfter(() => writeIgnoredVersion(versionKeyOf(info))),
    later: force ? undefined : closeAfter(onLater),
    openBrowser: () => void openBrowser(),
  };
  const overlay = showOverlay({
    layout: 'dialog',
    title: tMobile('upgradeFind', { v1: info.version }),
    content: <UpdateDialogBody {...parts} />,
    footer: <UpdateDialogFooter {...parts} />,
    dismissible: !force,
    // The one place for cleaning up. Disposing also cancels a download that is still running.
    onGone: () => {
      machine.dispose();
      stopListening();
      onGone();
    },
  });
}
