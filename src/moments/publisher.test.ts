import { expect, test, vi } from 'vitest';
import { createMomentsPublisher, type DraftMedia, type PublishProgress } from './publisher';

const media = (localID: string, size = 1): DraftMedia => ({ localID, file: new File(['x'.repeat(size)], localID) });

function prepare() {
  let ids = 0;
  const waits: number[] = [];
  const deps = {
    upload: vi.fn(async (file: File, report: (fraction: number) => void, _key: string) => {
      report(0.5);
      return `/object/${file.name}`;
    }),
    publish: vi.fn<(request: { requestID: string }) => Promise<unknown>>(async () => ({})),
    withdraw: vi.fn(),
    newID: () => `id${++ids}`,
    selfUserID: vi.fn(() => 'alice'),
    sleep: async (ms: number) => void waits.push(ms),
  };
  const reports: PublishProgress[] = [];
  const { submit, discard } = createMomentsPublisher(deps);
  return {
    deps,
    waits,
    reports,
    discard,
    submit: (draft: Parameters<typeof submit>[0]) => submit(draft, (r) => reports.push(r)),
  };
}

const REFUSED = { errCode: 1702 };

test('an upload that broke off at one picture goes on with it, as the same post', async () => {
  const { deps, submit, reports } = prepare();
  const images = ['a', 'b', 'c'].map((name) => media(name));
  deps.upload.mockResolvedValueOnce('/object/a').mockRejectedValueOnce(REFUSED);
  await expect(submit({ text: 'Hi', images })).rejects.toBe(REFUSED);
  expect(deps.upload).toHaveBeenCalledTimes(2);

  reports.length = 0;
  await submit({ text: 'Hi ', images });
  expect(deps.upload.mock.calls.map(([file]) => file.name)).toEqual(['a', 'b', 'b', 'c']);
  expect(deps.upload.mock.calls[1]?.[2]).toBe(deps.upload.mock.calls[2]?.[2]);
  expect(reports.map((report) => 'done' in report && report.done)).toEqual([1, 2, 3]);
  expect(deps.publish.mock.calls[0]?.[0]).toEqual({
    content: 'Hi',
    images: ['/object/a', '/object/b', '/object/c'],
    requestID: expect.any(String),
  });
});

test('an answer that got lost makes no second post, whatever is changed before the next try', async () => {
  const { deps, waits, submit } = prepare();
  const requestIDs = () => deps.publish.mock.calls.map(([{ requestID }]) => requestID);
  for (const _ of [1, 2, 3]) deps.publish.mockRejectedValueOnce(new Error('timeout'));
  await expect(submit({ text: 'Hi', images: [] })).rejects.toThrow('timeout');
  expect(waits.map((ms) => Math.floor(ms / 1000))).toEqual([1, 2]);
  await submit({ text: 'Hi', images: [] });
  expect(new Set(requestIDs()).size).toBe(1);
  expect(deps.withdraw).not.toHaveBeenCalled();
  const [first] = requestIDs();

  deps.publish.mockRejectedValueOnce({ errCode: 20300 });
  await expect(submit({ text: 'Hello', images: [] })).rejects.toMatchObject({ errCode: 20300 });
  expect(deps.publish).toHaveBeenCalledTimes(5);
  // its pictures are needed until the new post is out
  expect(deps.withdraw).not.toHaveBeenCalled();
  await submit({ text: 'Hello!', images: [] });
  // what was refused is not out
  expect(deps.withdraw.mock.calls).toEqual([[first]]);
});

test('nothing of a discarded post goes out, and what was sent is taken back', async () => {
  const early = prepare();
  early.deps.upload.mockImplementationOnce(async () => {
    early.discard();
    return '/object/a';
  });
  await expect(early.submit({ text: 'Hi', images: [media('a'), media('b')] })).rejects.toThrow();
  expect(early.deps.upload).toHaveBeenCalledTimes(1);
  expect(early.deps.publish).not.toHaveBeenCalled();
  expect(early.deps.withdraw).not.toHaveBeenCalled();

  const late = prepare();
  late.deps.publish.mockImplementationOnce(async () => {
    late.discard();
    throw new Error('timeout');
  });
  await expect(late.submit({ text: 'Hi', images: [] })).rejects.toThrow();
  expect(late.deps.publish).toHaveBeenCalledTimes(1);
  expect(late.deps.withdraw.mock.calls).toEqual([[late.deps.publish.mock.calls[0]?.[0].requestID]]);
});

test('the progress of a video never goes back', async () => {
  const { deps, submit, reports } = prepare();
  const video = { file: media('film', 90), cover: media('cover', 10), durationSec: 6 };
  await submit({ text: '', images: [], video });
  const fractions = reports.map((report) => 'fraction' in report && report.fraction);
  expect(fractions).toEqual([0, 0.05, 0.55, 1]);
  const posted = { video: '/object/film', videoCoverURL: '/object/cover', durationSec: 6 };
  expect(deps.publish.mock.calls[0]?.[0]).toMatchObject(posted);
});

test('what one person wrote is not posted by the next', async () => {
  const { deps, submit } = prepare();
  deps.upload.mockImplementationOnce(async () => {
    deps.selfUserID.mockReturnValue('ben');
    return '/object/a';
  });
  await expect(submit({ text: '', images: [media('a')] })).rejects.toThrow('somebody else');
  expect(deps.publish).not.toHaveBeenCalled();
});
