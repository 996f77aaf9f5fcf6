import { parseRecord } from '@/base/records';
import type { ImMessage } from '@/im/types';

/** The description of a place is a name, or JSON that may hold one. */
export function locationNameOf({ locationElem }: ImMessage): string {
  const description: unknown = locationElem?.description;
  if (typeof description !== 'string') return '';
  const name = parseRecord(description)?.name;
  if (typeof name === 'string' && name) return name;
  return description.trim().startsWith('{') ? '' : description;
}
