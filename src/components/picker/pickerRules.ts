import { containsWords } from '@/format/searchFold';
import type { PickerItem, PickerScene } from './pickerRegistry';

/** As many chats as one message may be sent to at once. */
export const PICKER_TARGET_MAX = 9;

/** Without a query everything matches. */
export function pickerItemMatches({ match }: Pick<PickerItem, 'match'>, query: string): boolean {
  const wanted = query.trim();
  return wanted === '' || match.some((text) => containsWords(text, wanted));
}

export interface PickLimits {
  limit?: number;
  locked?: ReadonlySet<string>;
}

interface PickResult {
  next: readonly string[];
  result: 'added' | 'removed' | 'locked' | 'limit';
}

export function togglePick(picked: readonly string[], id: string, { limit, locked }: PickLimits = {}): PickResult {
  if (locked?.has(id)) return { next: picked, result: 'locked' };
  if (picked.includes(id)) return { next: picked.filter((other) => other !== id), result: 'removed' };
  if (limit !== undefined && picked.length >= limit) return { next: picked, result: 'limit' };
  return { next: [...picked, id], result: 'added' };
}

/** What may be picked from the start: each once, and no more than the limit. */
export function normalizePreselect(
  ids: readonly string[],
  { locked, known, limit }: PickLimits & { known?: ReadonlySet<string> } = {},
): string[] {
  const allowed = [...new Set(ids)].filter((id) => !locked?.has(id) && (!known || known.has(id)));
  return allowed.slice(0, limit);
}

export type SourceStatus = 'loading' | 'data' | 'error';

/** Whether all that a scene offers is known, or never will be. */
export const pickerSourcesSettled = (
  scene: PickerScene,
  sources: { friends: SourceStatus; members: SourceStatus },
): boolean => (scene === 'removeMember' ? sources.members : sources.friends) !== 'loading';
