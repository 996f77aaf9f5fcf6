import { CircleAlert } from 'lucide-react';
import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { MOBILE_NS } from '@/i18n/i18n';
import { type ConnectionPhase, useConnectionStore } from '@/store/useConnectionStore';
import './connectionBar.css';

/** Shorter interruptions are not worth a word. */
const SHOW_AFTER_MS = 3000;

type LostPhase = 'connecting' | 'disconnected';

const isLost = (state: ConnectionPhase): state is LostPhase => state === 'connecting' || state === 'disconnected';

/** Decides when the bar shows: some time after the connection was lost, and never before the first sync has ended. */
export function createConnectionBarGate(onChange: (isShown: boolean) => void) {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let isShown = false;
  const show = (next: boolean) => {
    if (isShown !== next) onChange(next);
    isShown = next;
  };
  const cancel = () => {
    clearTimeout(timer);
    timer = undefined;
  };
  return {
    update(state: ConnectionPhase, firstSyncSettled: boolean): void {
      if (!isLost(state) || !firstSyncSettled) {
        cancel();
        show(false);
      } else if (!isShown) {
        timer ??= setTimeout(() => show(true), SHOW_AFTER_MS);
      }
    },
    dispose: cancel,
  };
}

const BAR_TEXTS = {
  connecting: 'uirBannerConnecting',
  disconnected: 'session.bar.offline',
  storageFull: 'upgradeStorageFailed',
} as const;

/** Words alone: what moves for as long as the network is away takes its share of the battery. */
function ConnectionBarView({ state }: { state: keyof typeof BAR_TEXTS }) {
  const { t } = useTranslation(MOBILE_NS);
  return (
    <div className="vq-connbar" role="status" aria-live="polite" data-vq-role="connection-bar" data-state={state}>
      {state === 'storageFull' && <CircleAlert className="vq-icon vq-icon--sm" />}
      <span className="vq-cut">{t(BAR_TEXTS[state])}</span>
    </div>
  );
}

export function ConnectionBar() {
  const state = useConnectionStore((facts) => facts.state);
  const firstSyncSettled = useConnectionStore((facts) => facts.firstSyncSettled);
  const isStorageFull = useConnectionStore((facts) => facts.isStorageFull);
  const [isShown, setIsShown] = useState(false);
  const [gate] = useState(() => createConnectionBarGate(setIsShown));
  useEffect(() => gate.update(state, firstSyncSettled), [gate, state, firstSyncSettled]);
  useEffect(() => gate.dispose, [gate]);
  // The core connects again and again to store what it could not.
  if (isStorageFull) return <ConnectionBarView state="storageFull" />;
  return isShown && isLost(state) ? <ConnectionBarView state={state} /> : null;
}
