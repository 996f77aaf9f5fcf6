import { useCallback, useEffect, useState } from 'react';
import { fetchMomentList, type Moment } from '@/api/momentsApi';
import { createGenerationCounter } from '@/base/singleFlight';
import { describeError, diagLog } from '@/diagnostics/diagLog';
import { usePageContext } from '@/mobile/shell/frame/pageContext';

const PICTURES_MAX = 3;

interface MomentPreview {
  /** up to three pictures of the latest posts */
  pictures: string[];
  /** the latest post, when there are no pictures */
  text: string;
}

export function previewOf(moments: readonly Moment[]): MomentPreview {
  const pictures = moments.flatMap(({ images }) => images.map(({ url }) => url)).filter((url) => url.trim());
  const text = pictures.length > 0 ? '' : (moments[0]?.content.trim() ?? '');
  return { pictures: pictures.slice(0, PICTURES_MAX), text };
}

interface PreviewState {
  userID: string;
  phase: 'loading' | 'ready' | 'error';
  preview: MomentPreview;
}

const NOTHING: MomentPreview = { pictures: [], text: '' };

/** What somebody posted last; asked for anew whenever the page comes back. */
export function useMomentPreview(userID: string) {
  const { active } = usePageContext();
  const [state, setState] = useState<PreviewState>({ userID, phase: 'loading', preview: NOTHING });
  const [loads] = useState(createGenerationCounter);

  const load = useCallback(async () => {
    const own = loads.bump();
    const settle = (phase: PreviewState['phase'], preview = NOTHING) =>
      setState((before) => {
        const isShown = before.userID === userID && before.phase === 'ready';
        return isShown && phase !== 'ready' ? before : { userID, phase, preview };
      });
    settle('loading');
    try {
      const moments = (await fetchMomentList(0, '', userID)).data?.moments ?? [];
      if (loads.isCurrent(own)) settle('ready', previewOf(moments));
    } catch (error) {
      if (!loads.isCurrent(own)) return;
      diagLog(`momentPreview failed: userID=${userID} ${describeError(error)}`, 'warn');
      settle('error');
    }
  }, [userID, loads]);

  useEffect(() => {
    if (active) void load();
    return () => void loads.bump();
  }, [active, load, loads]);
  const isCurrent = state.userID === userID;
  return { phase: isCurrent ? state.phase : 'loading', preview: isCurrent ? state.preview : NOTHING, retry: load };
}
