/*
 * Keeps a few small values as text responses in one cache, each under a fixed path. All reading
 * and writing goes through one pair of helpers that turn a storage failure into a warning, so
 * callers never have to catch one. The exported functions add the checks: what a page sends is
 * tested or reduced before it is saved, and what comes back is tested again, with a default for an
 * entry that is absent or broken.
 */
import { warn } from './swScope';
import type { SwLocale } from './swTexts';

/** What the pages have told the worker. It lives in a cache, for the worker itself is stopped and started at will. */

const STATE_CACHE = 'vrelmoot-sw-state-v1';
const PENDING_NAV_MAX_AGE_MS = 120_000;
const SW_DISPLAY_NAMES_LIMIT = 200;

/**
 * The paths serve here as cache keys. A changed path leaves the value stored under the old one
 * unread.
 */
const PATHS = {
  locale: '/__vrel_locale',
  'show-detail': '/__vrel_show_detail',
  'display names': '/__vrel_display_names',
  'pending nav': '/__vrel_pending_nav',
};
type Entry = keyof typeof PATHS;

/**
 * An absent entry, an empty one and a failed read all give '', so callers cannot tell them apart
 * and must have a default for it.
 */
async function read(entry: Entry): Promise<string> {
  try {
    const response = await (await caches.open(STATE_CACHE)).match(PATHS[entry]);
    return response ? (await response.text()).trim() : '';
  } catch (error) {
    warn(`read ${entry} failed:`, error);
    return '';
  }
}

async function save(entry: Entry, body: string): Promise<void> {
  try {
    const headers = { 'Content-Type': body.startsWith('{') ? 'application/json' : 'text/plain' };
    await (await caches.open(STATE_CACHE)).put(PATHS[entry], new Response(body, { headers }));
  } catch (error) {
    warn(`save ${entry} failed:`, error);
  }
}

const isLocale = (value: unknown): value is SwLocale => value === 'zh-CN' || value === 'en-US';

export async function readLocale(): Promise<SwLocale> {
  const stored = await read('locale');
  if (isLocale(stored)) return stored;
  // Before any page has saved a choice the browser decides: "zh-TW" gives zh-CN, "fr" gives en-US.
  return navigator.language.startsWith('zh') ? 'zh-CN' : 'en-US';
}
export async function saveLocale(locale: unknown): Promise<void> {
  // Any other value is ignored, and the locale saved earlier stays.
  if (isLocale(locale)) await save('locale', locale);
}

/** Without a word from a page the messages stay hidden. */
export const readShowDetail = async () => (await read('show-detail')) === '1';
/**
 * Only the boolean true switches the details on; 1 or "true" is saved as '0'.
 */
export const saveShowDetail = (showDetail: unknown) => save('show-detail', showDetail === true ? '1' : '0');

export async function readDisplayName(userID: string): Promise<string> {
  try {
    // JSON.parse throws on empty text, hence the '{}'. The own-property test keeps a userID such
    // as "constructor" from finding an inherited member.
    const names: Record<string, unknown> = JSON.parse((await read('display names')) || '{}');
    const name = Object.hasOwn(names, userID) ? names[userID] : '';
    return typeof name === 'string' ? name : '';
  } catch {
    return '';
  }
}
export async function saveDisplayNames(names: unknown): Promise<void> {
  if (typeof names !== 'object' || names === null) return;
  // The new table replaces the stored one, nothing is merged. Filtering comes before the cut, so
  // unusable entries take no place: of 250 usable names the first 200 stay.
  const usable = Object.entries(names).filter(([userID, name]) => userID && typeof name === 'string' && name);
  await save('display names', JSON.stringify(Object.fromEntries(usable.slice(0, SW_DISPLAY_NAMES_LIMIT))));
}

interface PendingNavigation {
  conversationID: string;
  at: number;
}

/**
 * There is one entry only, so a later click overwrites an earlier one that no page has taken.
 */
export const savePendingNavigation = (conversationID: string) =>
  save('pending nav', JSON.stringify({ conversationID, at: Date.now() } satisfies PendingNavigation));

/** The conversation of the last clicked notification; given away once, and not after two minutes. */
export async function takePendingNavigation(): Promise<PendingNavigation | null> {
  const text = await read('pending nav');
  if (!text) return null;
  try {
    // Deleted before it is parsed, so that a broken or outdated entry goes as well and is not met
    // again.
    await (await caches.open(STATE_CACHE)).delete(PATHS['pending nav']);
    const pending = JSON.parse(text) as Partial<PendingNavigation> | null;
    // An entry without a time counts as written at 0 and is therefore too old. One that is exactly
    // 120,000 ms old still passes.
    const { conversationID, at = 0 } = pending ?? {};
    if (typeof conversationID !== 'string' || !conversationID) return null;
    return Date.now() - at > PENDING_NAV_MAX_AGE_MS ? null : { conversationID, at };
  } catch (error) {
    warn('take pending nav failed:', error);
    return null;
  }
}
