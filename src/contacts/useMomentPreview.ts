import { useQuery } from '@tanstack/react-query';
import { fetchMomentList, type Moment } from '@/api/momentsApi';
import { describeError, diagLog } from '@/diagnostics/diagLog';
import { usePageContext } from '@/mobile/shell/frame/pageContext';

const PICTURES_MAX = 3;

interface MomentPreview {
  /** up to three pictures of the latest posts */
  pictures: string[];
  /** the latest post, when there are no pictures */
  text: string;
}

function previewOf(moments: readonly Moment[]): MomentPreview {
  const pictures = moments.flatMap(({ images }) => images.map(({ url }) => url)).filter((url) => url.trim());
  const text = pictures.length > 0 ? '' : (moments[0]?.content.trim() ?? '');
  return { pictures: pictures.slice(0, PICTURES_MAX), text };
}

async function loadPreview(userID: string): Promise<MomentPreview> {
  try {
    return previewOf((await fetchMomentList(0, '', userID)).data?.moments ?? []);
  } catch (error) {
    diagLog(`momentPreview failed: userID=${userID} ${describeError(error)}`, 'warn');
    throw error;
  }
}

const NOTHING: MomentPreview = { pictures: [], text: '' };

/** What somebody posted last; asked for anew whenever the page comes back. */
export function useMomentPreview(userID: string) {
  const { active } = usePageContext();
  const { data, status, refetch } = useQuery({
    queryKey: ['momentPreview', userID],
    queryFn: () => loadPreview(userID),
    enabled: active,
    // The page offers to try again.
    retry: false,
    networkMode: 'always',
  });
  return { phase: data ? 'success' : status, preview: data ?? NOTHING, retry: refetch };
}
