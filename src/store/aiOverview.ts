import { queryOptions } from '@tanstack/react-query';
import { requestAiOverview } from '@/api/aiOpsApi';
import { askNow } from './queries';

const FRESH_MS = 30_000;

/** How the operator's AI is doing, as many screens ask. */
export const aiOverview = queryOptions({
  queryKey: ['ai', 'overview'],
  queryFn: async () => (await requestAiOverview()).data,
  staleTime: FRESH_MS,
});

let failedAt = Number.NEGATIVE_INFINITY;

/** A server without an answer is left alone for a while. */
export async function checkIsOperator(): Promise<boolean> {
  if (Date.now() - failedAt < FRESH_MS) return false;
  try {
    return (await askNow(aiOverview)).isOperator === true;
  } catch {
    failedAt = Date.now();
    return false;
  }
}
