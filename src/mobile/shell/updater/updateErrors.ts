import { fieldsOf } from '@/base/records';

/** The phone's plugins name their failures by a word. */
export function readErrCodeText(error: unknown): string {
  const { code } = fieldsOf(error);
  if (typeof code === 'string') return code;
  return error instanceof Error ? error.message : String(error);
}
