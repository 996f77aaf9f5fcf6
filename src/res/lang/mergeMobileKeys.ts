type FlatTexts = Record<string, string>;
interface TextTree {
  [name: string]: string | TextTree;
}

/** Hand-written keys that may replace a key of the flat table. */
const OVERRIDE_ALLOWLIST: string[] = [];

/** Every text of a tree with its dotted path, in order. */
export function flattenKeys(tree: TextTree, path = ''): [string, string][] {
  return Object.entries(tree).flatMap(([name, value]): [string, string][] =>
    typeof value === 'string' ? [[path + name, value]] : flattenKeys(value, `${path}${name}.`),
  );
}

/** Lays the hand-written texts over the flat table; a key that both hold is a mistake and stops the pack. */
export function mergeMobileKeys(flat: FlatTexts, handWritten: TextTree, pack: 'en' | 'zh'): FlatTexts {
  const merged = { ...flat };
  for (const [key, text] of flattenKeys(handWritten)) {
    if (Object.hasOwn(flat, key) && !OVERRIDE_ALLOWLIST.includes(key)) {
      throw new Error(`[i18n] ${pack}: 手写键 "${key}" 与安卓键重名；确需覆盖请登记 OVERRIDE_ALLOWLIST`);
    }
    merged[key] = text;
  }
  return merged;
}
