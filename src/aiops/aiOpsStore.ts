import { create } from 'zustand';
import { type AiOverview, fetchAiOverview, invalidateAiOverview, peekAiOverview, setAiPaused } from '@/api/aiOpsApi';
import { readErrCode } from '@/api/errorText';
import { setAiReplyEnabled } from '@/api/managerApi';
import { createGenerationCounter } from '@/base/singleFlight';

interface AiOpsState {
  data: AiOverview | null;
  status: 'loading' | 'data' | 'error';
  /** the first load failed for lack of the right */
  permissionDenied: boolean;
}

const known = peekAiOverview();

/** What the AI operations home shows; it stays when a later load fails. */
export const useAiOverview = create<AiOpsState>()(() => ({
  data: known,
  status: known ? 'data' : 'loading',
  permissionDenied: false,
}));

const { getState, setState } = useAiOverview;

const NO_PERMISSION = 1002;
export const isAiPermissionDenied = (error: unknown): boolean => readErrCode(error) === NO_PERMISSION;

/** Loads and changes in their order: what a load brings that began before a change is out of date. */
const steps = createGenerationCounter();

function noteChange(): void {
  steps.bump();
  invalidateAiOverview();
}

/** A silent load never fails for its caller and never shows the loading state. */
export async function loadAiOverview(silent = false): Promise<void> {
  if (!silent && !getState().data) {
    const copy = peekAiOverview();
    setState(copy ? { data: copy, status: 'data' } : { status: 'loading' });
  }
  const step = steps.bump();
  try {
    const overview = await fetchAiOverview(true);
    if (!steps.isCurrent(step)) return;
    // whoever has lost the right sees nothing of it any more
    if (overview.isOperator) setState({ data: overview, status: 'data', permissionDenied: false });
    else setState({ data: null, status: 'error', permissionDenied: true });
  } catch (error) {
    console.warn('[ai-ops] overview failed', error);
    const permissionDenied = isAiPermissionDenied(error);
    if (permissionDenied || !getState().data) setState({ data: null, status: 'error', permissionDenied });
    if (!silent) throw error;
  }
}

let isPausing = false;

/** false: another one was under way, and nothing was sent */
export async function togglePauseAll(paused: boolean): Promise<boolean> {
  if (isPausing) return false;
  isPausing = true;
  try {
    const { data } = await setAiPaused(paused);
    noteChange();
    setState(({ data: overview }) => ({ data: overview && { ...overview, paused: data.paused } }));
    return true;
  } finally {
    isPausing = false;
  }
}

const showAiReply = (enabled: boolean) =>
  setState(({ data }) => ({ data: data && { ...data, aiReply: { ...data.aiReply, enabled } } }));

/** Shown at once, and taken back when it fails. */
export async function setAiReplySwitch(enabled: boolean): Promise<void> {
  const before = getState().data?.aiReply.enabled;
  if (before === undefined) return;
  showAiReply(enabled);
  try {
    await setAiReplyEnabled(enabled);
    noteChange();
    showAiReply(enabled);
  } catch (error) {
    showAiReply(before);
    throw error;
  }
}
