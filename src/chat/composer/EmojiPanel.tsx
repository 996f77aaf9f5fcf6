/*
 * Shows the emoji categories as a toolbar over one scrolling area and hands a tapped emoji to
 * onEmoji. The two are tied both ways: scrolling marks the button of the section that was reached,
 * and a tap on a button moves the area to its section. Sections are looked up in the DOM by their
 * data-section attribute, so the id of a button has to equal that of its section. Until the
 * catalog is there, a skeleton or the failure with its retry takes its place, while recent emoji
 * are shown regardless.
 */
import { Clock } from 'lucide-react';
import { type MouseEvent, useCallback, useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { loadFailureKey } from '@/diagnostics/staleChunk';
import { MOBILE_NS } from '@/i18n/i18n';
import './emojiPanel.css';
import { EmojiSection } from './EmojiSection';
import { EMOJI_CATEGORIES, loadEmojiCatalog, loadedEmojiCatalog } from './emojiCatalog';
import { PanelFailure } from './PanelFailure';
import { readRecentEmoji } from './recentEmoji';

const SKELETON_KEYS = Array.from({ length: 24 }, (_, key) => key);
/** A section counts as reached when its label is this near to the top. */
const LABEL_SLOP_PX = 4;

function useEmojiCatalog() {
  // Asked once, as the state initializer. When it gives a catalog, the first render already shows
  // it and the effect below loads nothing.
  const [catalog, setCatalog] = useState(loadedEmojiCatalog);
  const [failureKey, setFailureKey] = useState('');
  const load = useCallback(() => {
    // Emptied first, so that a retry shows the skeleton again instead of the old failure.
    setFailureKey('');
    loadEmojiCatalog().then(setCatalog, (error) => setFailureKey(loadFailureKey(error, 'stickerPackLoadFailed')));
  }, []);
  // A failure changes neither the catalog nor load, so this doesn't run again by itself: the next
  // attempt comes from the retry.
  useEffect(() => {
    if (!catalog) load();
  }, [catalog, load]);
  return { catalog, failureKey, load };
}

/** Marks the section that is at the top of the scroll area, and scrolls to a chosen one. */
function useActiveSection(first: string) {
  const area = useRef<HTMLDivElement>(null);
  const [active, setActive] = useState(first);
  const frame = useRef(0);
  useEffect(() => () => cancelAnimationFrame(frame.current), []);
  const sections = () => [...(area.current?.querySelectorAll<HTMLElement>('[data-section]') ?? [])];

  const onScroll = () => {
    // Scroll events can come faster than frames. Dropping the waiting frame leaves one measurement
    // for the last of them.
    cancelAnimationFrame(frame.current);
    frame.current = requestAnimationFrame(() => {
      const top = (area.current?.scrollTop ?? 0) + LABEL_SLOP_PX;
      // The last match is the lowest section reached, which relies on the sections being in
      // document order. With sections at 0, 300 and 900, a scrollTop of 297 gives a top of 301 and
      // marks the one at 300.
      const reached = sections().findLast(({ offsetTop }) => offsetTop <= top);
      if (reached?.dataset.section) setActive(reached.dataset.section);
    });
  };
  const choose = (id: string) => {
    const section = sections().find(({ dataset }) => dataset.section === id);
    if (section && area.current) area.current.scrollTop = section.offsetTop;
    // Marked at once, even if the section isn't in the DOM because the catalog is still loading.
    setActive(id);
  };
  return { area, active, onScroll, choose };
}

/** All emoji by category. Those used last stand in front, in the order in which the panel was opened. */
export function EmojiPanel({ onEmoji }: { onEmoji: (emoji: string) => void }) {
  const { t } = useTranslation(MOBILE_NS);
  const [recent] = useState(readRecentEmoji);
  const { catalog, failureKey, load } = useEmojiCatalog();
  const hasRecent = recent.length > 0;
  const { area, active, onScroll, choose } = useActiveSection(hasRecent ? 'recent' : 'people');
  // One listener serves all keys, so the memoized sections need no callback and aren't drawn again
  // when onEmoji changes. A tap between keys finds no key and does nothing.
  const pickKey = ({ target }: MouseEvent) => {
    const key = target instanceof Element && target.closest('[data-vq-role="emoji-key"]');
    if (key) onEmoji(key.textContent);
  };
  const categoryButton = (id: string, label: string, symbol: React.ReactNode) => (
    <button
      key={id}
      type="button"
      className="vq-emoji__cat"
      aria-label={label}
      aria-pressed={active === id}
      data-active={active === id || undefined}
      onClick={() => choose(id)}
    >
      {symbol}
    </button>
  );
  return (
    <>
      <div className="vq-emoji__cats" role="toolbar" aria-label={t('panels.emojiCategories')}>
        {hasRecent && categoryButton('recent', t('uirChatEmojiRecent'), <Clock className="vq-icon" />)}
        {EMOJI_CATEGORIES.map(({ id, symbol, labelKey }) => categoryButton(id, t(labelKey), symbol))}
      </div>
      {/* biome-ignore lint/a11y/useKeyWithClickEvents lint/a11y/noStaticElementInteractions: the keys in it are buttons */}
      <div ref={area} className="vq-emoji__area vq-scroll" onScroll={onScroll} onClick={pickKey}>
        {hasRecent && <EmojiSection id="recent" label={t('uirChatEmojiRecent')} emojis={recent} isFirst />}
        {catalog &&
          EMOJI_CATEGORIES.map(({ id, labelKey }, index) => (
            <EmojiSection key={id} id={id} label={t(labelKey)} emojis={catalog[id]} isFirst={index === 0} />
          ))}
        {!catalog && !failureKey && (
          <div className="vq-emoji__grid" data-loading="true">
            {SKELETON_KEYS.map((key) => (
              <span key={key} className="vq-skel vq-skel--circle" />
            ))}
          </div>
        )}
        {failureKey && <PanelFailure onRetry={load} textKey={failureKey} />}
      </div>
    </>
  );
}
