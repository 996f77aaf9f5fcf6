import { beforeEach, expect, test, vi } from 'vitest';
import { listAiActivity } from '@/api/aiOpsApi';
import { loadAiActivityFirstPage, loadMoreAiActivity, setAiActivityFilter, useAiActivity } from './aiActivityStore';

vi.mock('@/api/aiOpsApi', () => ({
  listAiActivity: vi.fn(),
  peekAiOverview: () => null,
  invalidateAiOverview: () => {},
}));

const page = (id: string, nextCursor = '') => ({ data: { items: [{ id }], nextCursor } }) as never;
const list = vi.mocked(listAiActivity);
const ids = () => useAiActivity.getState().items.map(({ id }) => id);

beforeEach(async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  list.mockReset().mockResolvedValue(page('first', 'next'));
  await loadAiActivityFirstPage();
});

test('paging goes on after a refresh that voided the next page and then failed', async () => {
  let answerMore = (_: never) => {};
  list.mockReturnValueOnce(new Promise((resolve) => (answerMore = resolve)));
  const more = loadMoreAiActivity();
  list.mockRejectedValueOnce(new Error('Network Error'));
  await expect(loadAiActivityFirstPage()).rejects.toThrow();
  answerMore(page('late'));
  await more;
  expect(ids()).toEqual(['first']);
  list.mockResolvedValueOnce(page('second'));
  await loadMoreAiActivity();
  expect(ids()).toEqual(['first', 'second']);
  expect(useAiActivity.getState().more).toBe('end');
});

test('an answer to an earlier filter is dropped', async () => {
  let answerOld = (_: never) => {};
  list.mockReturnValueOnce(new Promise((resolve) => (answerOld = resolve)));
  setAiActivityFilter({ kind: 'group_message' });
  list.mockResolvedValueOnce(page('comment'));
  setAiActivityFilter({ kind: 'moment_comment' });
  await vi.waitFor(() => expect(ids()).toEqual(['comment']));
  answerOld(page('message'));
  await Promise.resolve();
  expect(ids()).toEqual(['comment']);
});
