import { expect, test, vi } from 'vitest';
import { businessApi } from '@/api/client';
import { loadAiOverview, togglePauseAll, useAiOverview } from './aiOpsStore';

const overview = (state: string) => ({ data: { isOperator: true, paused: { state } } }) as never;

test('an overview that was asked for before a change does not undo it', async () => {
  const post = vi.spyOn(businessApi, 'post').mockResolvedValueOnce(overview('none'));
  await loadAiOverview();
  let answerOld = (_: never) => {};
  post.mockReturnValueOnce(new Promise((resolve) => (answerOld = resolve)));
  const loading = loadAiOverview(true);
  post.mockResolvedValueOnce({ data: { paused: { state: 'operator' } } } as never);
  await togglePauseAll(true);
  answerOld(overview('none'));
  await loading;
  expect(useAiOverview.getState().data?.paused.state).toBe('operator');
});
