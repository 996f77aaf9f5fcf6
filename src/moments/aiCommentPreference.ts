import { fetchComposeDefaults } from '@/api/momentsApi';
import { readLocal, writeLocal } from '@/base/storage';
import { describeError, diagLog } from '@/diagnostics/diagLog';

const KEY = 'vrel.moments.aiComment';

export const saveAiCommentPreference = (isOn: boolean): boolean => writeLocal(KEY, isOn ? '1' : '0');

/** The operator's own choice, else the server's. */
export async function loadAiCommentPreference(): Promise<boolean> {
  const stored = readLocal(KEY);
  if (stored === '1' || stored === '0') return stored === '1';
  try {
    return (await fetchComposeDefaults()).data.aiCommentDefaultOn !== false;
  } catch (error) {
    diagLog(`moments aiComment default failed, fallback true: ${describeError(error)}`, 'warn');
    return true;
  }
}
