import { runWhenIdle } from '@/base/timers';
import { importWithRecovery } from '@/diagnostics/staleChunk';
import type { EMOJI_CHARACTERS } from './emojiCharacters';

interface EmojiCategory {
  id: keyof typeof EMOJI_CHARACTERS;
  /** stands for the category in the bar */
  symbol: string;
  labelKey: string;
}

export const EMOJI_CATEGORIES: readonly EmojiCategory[] = [
  { id: 'people', symbol: '😀', labelKey: 'uirChatEmojiCatSmileysPeople' },
  { id: 'nature', symbol: '🐻', labelKey: 'uirChatEmojiCatAnimalsNature' },
  { id: 'foods', symbol: '🍔', labelKey: 'uirChatEmojiCatFoodDrink' },
  { id: 'activity', symbol: '⚽', labelKey: 'uirChatEmojiCatActivities' },
  { id: 'places', symbol: '🚗', labelKey: 'uirChatEmojiCatTravelPlaces' },
  { id: 'objects', symbol: '💡', labelKey: 'uirChatEmojiCatObjects' },
  { id: 'symbols', symbol: '❤️', labelKey: 'uirChatEmojiCatSymbols' },
  { id: 'flags', symbol: '🏳️', labelKey: 'uirChatEmojiCatFlags' },
];

type EmojiCatalog = Record<EmojiCategory['id'], string[]>;

let loading: Promise<EmojiCatalog> | undefined;
let loaded: EmojiCatalog | undefined;

/** What a load has brought, for a panel that opens with it. */
export const loadedEmojiCatalog = () => loaded;

/** A load that failed is forgotten: the next call tries again. */
export function loadEmojiCatalog(): Promise<EmojiCatalog> {
  loading ??= importWithRecovery(() => import('./emojiCharacters')).then(
    ({ EMOJI_CHARACTERS }) => {
      const entries = Object.entries(EMOJI_CHARACTERS).map(([id, characters]) => [id, characters.split(' ')]);
      loaded = Object.fromEntries(entries) as EmojiCatalog;
      return loaded;
    },
    (error) => {
      loading = undefined;
      throw error;
    },
  );
  return loading;
}

/** Ahead of the first tap on the emoji button. */
export const warmUpEmojiCatalog = () => runWhenIdle(() => void loadEmojiCatalog().catch(() => {}));
