import { useEffect, useMemo, useRef, useState } from 'react';
import type { ImConversation } from '@/im/types';

/** After scrolling people look for a chat and tap it. */
const CHOOSING_MS = 1000;
/** The click of a tap comes shortly after the finger has left. */
const CLICK_MS = 100;
/** The buttons of a row that was swiped open wait for a tap too, but new chats do not wait for ever. */
const BUTTONS_MS = 5000;
/** A finger that is on its way goes on to where its chat was. */
const REACTION_MS = 250;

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

/** As far as both go: a further page moves nothing. */
const isSameOrder = (a: readonly ImConversation[], b: readonly ImConversation[]) =>
  a.every(({ conversationID }, index) => conversationID === (b[index]?.conversationID ?? conversationID));

/** The chats in an order that stays while a finger is on them or about to be: no other chat slips under it. */
export function useSteadyOrder(latest: ImConversation[], scroller: HTMLElement | null): ImConversation[] {
  const [held, setHeld] = useState<ImConversation[]>();
  const list = useMemo(() => (held ? inOldPlaces(held, latest) : latest), [held, latest]);
  const shown = useRef({ list, before: list, since: 0 });
  useEffect(() => {
    const { current } = shown;
    if (isSameOrder(current.list, list)) current.list = list;
    else shown.current = { list, before: current.list, since: performance.now() };
  });

  useEffect(() => {
    if (!scroller) return;
    let isPressed = false;
    let choosingUntil = 0;
    let liftedAt = 0;
    let timer: ReturnType<typeof setTimeout> | undefined;
    const hold = (order: ImConversation[]) => setHeld((current) => current ?? order);
    const release = () => {
      const isRowOpen = scroller.querySelector('[data-vq-role="swipe"][data-open]') !== null;
      if (isRowOpen && performance.now() - liftedAt < BUTTONS_MS) releaseSoon();
      else setHeld(undefined);
    };
    const releaseSoon = () => {
      clearTimeout(timer);
      if (!isPressed) timer = setTimeout(release, Math.max(choosingUntil - performance.now(), CLICK_MS));
    };
    const press = ({ pointerType }: PointerEvent) => {
      const { list, before, since } = shown.current;
      isPressed = true;
      clearTimeout(timer);
      hold(pointerType === 'touch' && performance.now() - since < REACTION_MS ? before : list);
    };
    const lift = () => {
      if (!isPressed) return;
      isPressed = false;
      liftedAt = performance.now();
      releaseSoon();
    };
    const scroll = () => {
      choosingUntil = performance.now() + CHOOSING_MS;
      hold(shown.current.list);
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
