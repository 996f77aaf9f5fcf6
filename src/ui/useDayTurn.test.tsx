// @vitest-environment jsdom
import { act, render, screen } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import { formatListDay } from '@/format/time';
import { useDayTurn } from './useDayTurn';

afterEach(() => vi.useRealTimers());

const EVENING = new Date(2026, 4, 6, 22, 31).getTime();

function Time() {
  useDayTurn();
  return <time>{formatListDay(EVENING, { locale: 'en', use24h: true })}</time>;
}

test('a time that stays on the screen changes at midnight, and after a night in which no timer ran', () => {
  vi.useFakeTimers({ now: EVENING + 60_000 });
  render(<Time />);
  expect(screen.getByText('22:31')).toBeTruthy();
  act(() => vi.advanceTimersByTime(2 * 3_600_000));
  expect(screen.getByText('Yesterday')).toBeTruthy();

  vi.setSystemTime(EVENING + 2 * 86_400_000);
  act(() => void document.dispatchEvent(new Event('visibilitychange')));
  expect(screen.getByText('Wed')).toBeTruthy();
});
