/** For values that come from outside: what they hold is not known before it has been looked at. */
export type JsonRecord = Record<string, unknown>;

export const isRecord = (value: unknown): value is JsonRecord =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

/** The fields of a record; anything else has none. */
export const fieldsOf = (value: unknown): JsonRecord => (isRecord(value) ? value : {});

export const textOf = (value: unknown): string => (typeof value === 'string' ? value : '');

export const finiteOf = (value: unknown): number | undefined =>
  typeof value === 'number' && Number.isFinite(value) ? value : undefined;

/** A count, a time or a deadline that is there; 0 stands for none. */
export function positiveWholeOf(value: unknown): number | undefined {
  const whole = Math.floor(finiteOf(value) ?? 0);
  return whole > 0 ? whole : undefined;
}

/** The record that a JSON text holds. */
export function parseRecord(text: unknown): JsonRecord | undefined {
  if (typeof text !== 'string' || !text) return undefined;
  try {
    const value: unknown = JSON.parse(text);
    return isRecord(value) ? value : undefined;
  } catch {
    return undefined;
  }
}

/** The list that a JSON text holds; whatever else it holds counts as empty. */
export function parseList(text: string | null): unknown[] {
  try {
    const value: unknown = JSON.parse(text ?? '[]');
    return Array.isArray(value) ? value : [];
  } catch {
    return [];
  }
}

/** Some senders write a record as its JSON text. */
export const recordOf = (value: unknown): JsonRecord | undefined => (isRecord(value) ? value : parseRecord(value));
