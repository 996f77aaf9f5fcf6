import { queryOptions } from '@tanstack/react-query';
import { fetchMomentList, type Moment } from '@/api/momentsApi';
import { useAnswer } from '@/components/useAnswer';

const PICTURES_MAX = 3;

interface MomentPreview {
  /** There may be some with nothing to show here: a video without words whose cover is missing. */
  hasPosts: boolean;
  /** up to three pictures of the latest posts, covers of videos included */
  pictures: string[];
  /** the latest post, when there are no pictures */
  text: string;
}

export function previewOf(moments: readonly Moment[]): MomentPreview {
  const pictures = moments
    .flatMap(({ images, video }) => [...images.map(({ url }) => url), video?.coverURL ?? ''])
    .filter((url) => url.trim());
  const text = pictures.length > 0 ? '' : (moments[0]?.content.trim() ?? '');
  return { hasPosts: moments.length > 0, pictures: pictures.slice(0, PICTURES_MAX), text };
}

const latestMomentsOf = (userID: string) =>
  queryOptions({
    queryKey: ['moments', 'latest', userID],
    queryFn: async () => previewOf((await fetchMomentList(0, '', userID)).data?.moments ?? []),
  });

const NOTHING = previewOf([]);

/** What somebody posted last; asked for anew whenever the page comes back. */
export function useMomentPreview(userID: string) {
  const { data, status, refetch } = useAnswer(latestMomentsOf(userID));
  return { phase: data ? 'success' : status, preview: data ?? NOTHING, retry: refetch };
}
