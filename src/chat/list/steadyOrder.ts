import { useEffect, useMemo, useState } from 'react';
import { useLatest } from '@/base/useLatest';
import type { ImConversation } from '@/im/types';

/** After scrolling people look for a chat and tap it. */
const CHOOSING_MS = 1000;
/** The click of a tap comes shortly after the finger has left. */
const CLICK_MS = 100;
/** The buttons of a row that was swiped open wait for a tap too, but new chats do not wait for ever. */
const BUTTONS_MS = 5000;

/** The latest records in the old order. Chats that came in between wait; those of a further page follow. */
export function inOldPlaces(shown: readonly ImConversation[], latest: readonly ImConversation[]): ImConversation[] {
  const places = new Map(latest.map(({ conversationID }, place) => [conversationID, place]));
  let lastPlace = -1;
  const kept = shown.map((conversation) => {
    const place = places.get(conversation.conversationID) ?? -1;
    lastPlace = Math.max(lastPlace, place);
    return latest[place] ?? conversation;
  });
  return [...kept, ...latest.slice(lastPlace + 1)];
}

/** By how many places most of the rows in view have moved down. */
export function shiftOfRows(
  inView: readonly ImConversation[],
  first: number,
  latest: readonly ImConversation[],
): number {
  const places = new Map(latest.map(({ conversationID }, place) => [conversationID, place]));
  const shifts = inView.flatMap(({ conversationID }, index) => {
    const place = places.get(conversationID);
    return place === undefined ? [] : place - first - index;
  });
  return shifts.sort((a, b) => a - b)[Math.floor(shifts.length / 2)] ?? 0;
}

/** The chats in an order that stays while a finger is on them, or may be soon: no other chat slips under it. */
export function useSteadyOrder(latest: ImConversation[], scroller: HTMLElement | null): ImConversation[] {
  const [held, setHeld] = useState<ImConversation[]>();
  const list = useMemo(() => (held ? inOldPlaces(held, latest) : latest), [held, latest]);
  const shown = useLatest(list);

  useEffect(() => {
    if (!scroller) return;
    let isPressed = false;
    let choosingUntil = 0;
    let liftedAt = 0;
    let timer: ReturnType<typeof setTimeout> | undefined;
    const hold = () => setHeld((current) => current ?? shown.current);
    const release = () => {
      const isRowOpen = scroller.querySelector('[data-vq-role="swipe"][data-open]') !== null;
      if (isRowOpen && performance.now() - liftedAt < BUTTONS_MS) releaseSoon();
      else setHeld(undefined);
    };
    const releaseSoon = () => {
      clearTimeout(timer);
      if (!isPressed) timer = setTimeout(release, Math.max(choosingUntil - performance.now(), CLICK_MS));
    };
    const press = () => {
      isPressed = true;
      clearTimeout(timer);
      hold();
    };
    const lift = () => {
      if (!isPressed) return;
      isPressed = false;
      liftedAt = performance.now();
      releaseSoon();
    };
    const scroll = () => {
      choosingUntil = performance.now() + CHOOSING_MS;
      hold();
      releaseSoon();
    };
    scroller.addEventListener('pointerdown', press);
    scroller.addEventListener('scroll', scroll, { passive: true });
    document.addEventListener('pointerup', lift, true);
    document.addEventListener('pointercancel', lift, true);
    return () => {
      clearTimeout(timer);
      scroller.removeEventListener('pointerdown', press);
      scroller.removeEventListener('scroll', scroll);
      document.removeEventListener('pointerup', lift, true);
      document.removeEventListener('pointercancel', lift, true);
    };
  }, [scroller]);
  return list;
}
