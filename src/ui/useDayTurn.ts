import { useSyncExternalStore } from 'react';
import { serverNow } from '@/base/serverClock';

const localDay = () => {
  const now = new Date(serverNow());
  return `${now.toDateString()} ${now.getTimezoneOffset()}`;
};

function untilMidnight(): number {
  const now = new Date(serverNow());
  return new Date(now.getFullYear(), now.getMonth(), now.getDate() + 1).getTime() - now.getTime();
}

function subscribe(onChange: () => void): () => void {
  let timer: ReturnType<typeof setTimeout>;
  const wait = () => {
    timer = setTimeout(() => {
      onChange();
      wait();
    }, untilMidnight());
  };
  wait();
  // A phone that sleeps over midnight, or flies, fires no timer.
  document.addEventListener('visibilitychange', onChange);
  return () => {
    clearTimeout(timer);
    document.removeEventListener('visibilitychange', onChange);
  };
}

/** Draws the component anew at midnight and in another time zone: "10:31 PM" has become "Yesterday". */
export function useDayTurn(): void {
  useSyncExternalStore(subscribe, localDay);
}
