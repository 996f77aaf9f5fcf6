import { type RefObject, useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { NETWORK_TEXT_KEY } from '@/api/errorText';
import { isMomentNotFound } from '@/api/momentsApi';
import { readCssTime } from '@/base/cssValues';
import { afterFrames } from '@/base/timers';
import { MOBILE_NS } from '@/i18n/i18n';
import { usePageContext, useRouteQuery } from '@/mobile/shell/frame/pageContext';
import { noteTopPage, pushPage } from '@/mobile/shell/frame/useNavStore';
import { showToast } from '@/ui/feedback';
import { EMPTY_LIST, FEED_KEY } from './momentsState';
import { momentsStore, takePendingMomentFocus } from './momentsStore';

const HIGHLIGHT_MS = 1500;

/** In the feed (`onFound`), or among its author's posts when it is far down; gives the key of the text that says why not. */
async function openPost(id: string, onFound: () => void): Promise<string | undefined> {
  const isStillOnTop = noteTopPage();
  if (await momentsStore.locate(id, onFound)) return undefined;
  const { offline, more } = momentsStore.getState().lists[FEED_KEY] ?? EMPTY_LIST;
  if (offline || more === 'error') return NETWORK_TEXT_KEY;
  try {
    const authorID = await momentsStore.authorFarDown(id);
    if (!authorID) return 'uirMomentsNotifyMomentGone';
    if (isStillOnTop()) pushPage(`/moments/user/${encodeURIComponent(authorID)}?from=${encodeURIComponent(id)}`);
    return undefined;
  } catch (error) {
    return isMomentNotFound(error) ? 'uirMomentsNotifyMomentGone' : NETWORK_TEXT_KEY;
  }
}

/**
 * Brings the post to the middle of the screen, and keeps it there until somebody moves on: the posts around it get their
 * true heights and their comments little by little.
 */
function holdInMiddle(card: Element, scroller: HTMLElement): void {
  let offset = 0;
  const center = () => {
    card.scrollIntoView({ block: 'center' });
    offset = scroller.scrollTop;
  };
  const observer = new ResizeObserver(center);
  const listening = new AbortController();
  const letGo = () => {
    observer.disconnect();
    listening.abort();
    scroller.style.overflowAnchor = '';
    card.toggleAttribute('data-held', false);
  };
  const options = { capture: true, signal: listening.signal };
  for (const type of ['pointerdown', 'keydown']) window.addEventListener(type, letGo, options);
  // A screen reader scrolls without either. Some browsers would, too, to hold the place of another post.
  scroller.style.overflowAnchor = 'none';
  scroller.addEventListener('scroll', () => scroller.scrollTop !== offset && letGo(), options);
  card.toggleAttribute('data-held', true);
  center();
  observer.observe(card.parentElement ?? card);
}

/** Looks for the post that another page has asked for, and marks it for a moment; gives its ID. */
export function useLocatedMoment(scroller: RefObject<HTMLElement | null>, isReady: boolean): string {
  const { t } = useTranslation(MOBILE_NS);
  const { active } = usePageContext();
  const askedByPath = useRef(useRouteQuery().get('focus') ?? '');
  // of this page alone: whoever leaves it while the post is looked for, or marked, finds the next one at its top
  const [focusID, setFocusID] = useState('');

  useEffect(() => {
    if (!active || !isReady) return;
    const id = takePendingMomentFocus() || askedByPath.current;
    askedByPath.current = '';
    if (!id) return;
    void openPost(id, () => setFocusID(id)).then((failure) => failure && showToast(t(failure), 'error'));
  }, [active, isReady, t]);

  useEffect(() => {
    if (!focusID) return;
    let timer: ReturnType<typeof setTimeout> | undefined;
    let cancelLook = () => {};
    const end = () => setFocusID('');
    const look = () => {
      const view = scroller.current;
      const card = view?.querySelector(`[data-moment-id="${CSS.escape(focusID)}"]`);
      if (view && card) {
        holdInMiddle(card, view);
        timer = setTimeout(end, readCssTime('--vrel-duration-highlight', HIGHLIGHT_MS));
      } else if (momentsStore.isInFeed(focusID)) {
        // further posts are drawn little by little
        cancelLook = afterFrames(1, look);
      } else {
        end();
      }
    };
    look();
    return () => {
      cancelLook();
      clearTimeout(timer);
    };
  }, [focusID, scroller]);
  return focusID;
}
