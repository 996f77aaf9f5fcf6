// @vitest-environment jsdom
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { noteReconnect } from '@/base/reconnects';
import { i18n, initI18n } from '@/i18n/i18n';
import { PageContext } from '@/mobile/shell/frame/pageContext';
import { type AsyncStatus, AsyncView } from './AsyncView';
import { SwitchRefused, SwitchRow } from './SwitchRow';
import { useFeedbackStore } from './useFeedbackStore';

beforeEach(async () => {
  if (!i18n.isInitialized) await initI18n({ lng: 'en', resources: {} }, []);
  vi.useFakeTimers();
  const { style } = document.documentElement;
  style.setProperty('--vrel-duration-default', '150ms');
  style.setProperty('--vrel-duration-skeleton-min', '300ms');
});
afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

const wait = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));

test.each([
  ['a failure puts an optimistic switch back and says so', new Error('no net'), 'operationFailed'],
  ['a refusal puts it back without a word', new SwitchRefused(), undefined],
])('%s', async (_, failure, toast) => {
  useFeedbackStore.setState({ toast: null });
  const write = vi.fn(() => new Promise((_resolve, reject) => setTimeout(reject, 100, failure)));
  render(<SwitchRow label="Preview" value={false} onChange={write} />);
  const row = screen.getByRole('switch');
  fireEvent.click(row);
  fireEvent.click(row);
  expect(row.getAttribute('aria-checked')).toBe('true');
  await wait(100);
  expect(row.getAttribute('aria-checked')).toBe('false');
  expect(write).toHaveBeenCalledOnce();
  expect(useFeedbackStore.getState().toast?.text).toBe(toast);
});

test('a confirmed switch moves only with its value', async () => {
  const write = () => new Promise((resolve) => setTimeout(resolve, 100));
  const view = render(<SwitchRow label="Preview" value={false} onChange={write} writeMode="confirmed" />);
  const row = screen.getByRole('switch');
  fireEvent.click(row);
  expect(row.getAttribute('aria-checked')).toBe('false');
  expect(row.getAttribute('aria-busy')).toBe('true');
  await wait(100);
  view.rerender(<SwitchRow label="Preview" value onChange={write} writeMode="confirmed" />);
  expect(row.getAttribute('aria-checked')).toBe('true');
});

test('what has failed is tried again when the connection is back, and not again when the server refuses', () => {
  const retry = vi.fn();
  const { rerender } = render(<AsyncView status="error" onRetry={retry} />);
  const settle = (status: AsyncStatus) => rerender(<AsyncView status={status} onRetry={retry} />);
  expect(retry).not.toHaveBeenCalled();
  act(noteReconnect);
  expect(retry).toHaveBeenCalledTimes(1);
  settle('loading');
  settle('error');
  expect(retry).toHaveBeenCalledTimes(1);

  settle('loading');
  act(noteReconnect);
  settle('error');
  expect(retry).toHaveBeenCalledTimes(2);
  settle('loading');
  settle('error');
  expect(retry).toHaveBeenCalledTimes(2);
});

test('a page that lies below others is tried again when it comes into view', () => {
  const retry = vi.fn();
  const pageOf = (active: boolean) => (
    <PageContext value={{ active, isRoot: false }}>
      <AsyncView status="error" onRetry={retry} />
    </PageContext>
  );
  const { rerender } = render(pageOf(false));
  act(noteReconnect);
  expect(retry).not.toHaveBeenCalled();
  rerender(pageOf(true));
  expect(retry).toHaveBeenCalledTimes(1);
  rerender(pageOf(false));
  rerender(pageOf(true));
  expect(retry).toHaveBeenCalledTimes(1);
});

test('a short load shows no skeleton; one that was shown stays for a moment', async () => {
  const view = (status: 'loading' | 'data') => (
    <AsyncView status={status} skeleton="skeleton">
      people
    </AsyncView>
  );
  const { container, rerender } = render(view('loading'));
  const root = () => container.firstElementChild as HTMLElement;
  await wait(140);
  expect(root().dataset.quiet).toBe('true');
  rerender(view('data'));
  expect(root().dataset.async).toBe('data');

  rerender(view('loading'));
  await wait(250);
  expect(root().dataset.quiet).toBeUndefined();
  rerender(view('data'));
  await wait(190);
  expect(root().dataset.async).toBe('loading');
  await wait(20);
  expect(root().dataset.async).toBe('data');
});
