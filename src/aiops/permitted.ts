import { readErrCode } from '@/api/errorText';
import type { AsyncStatus } from '@/ui/AsyncView';

const NO_PERMISSION = 1002;
export const isAiPermissionDenied = (error: unknown): boolean => readErrCode(error) === NO_PERMISSION;

/** Whoever has lost the right sees nothing of it any more; else an older answer stays beside a failure. */
export function permitted<Answer>(
  { data, error }: { data: Answer | undefined; error: unknown },
  isDenied = isAiPermissionDenied(error),
) {
  const shown = isDenied ? undefined : data;
  const none = isDenied || error ? 'error' : 'loading';
  const status: AsyncStatus = shown ? 'data' : none;
  return { data: shown, status, isDenied };
}
