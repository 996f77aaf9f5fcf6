import { expect, test, vi } from 'vitest';
import type { ImMessage } from '@/im/types';
import { type PickedFile, uploadAttachments } from './attachments';

test('a film that has arrived is not uploaded again because its first picture has not', async () => {
  const pick = (name: string): PickedFile => ({ uuid: name, name, file: new Blob([name]) });
  const files = { main: pick('film'), cover: pick('cover') };
  const message = { videoElem: { videoUrl: 'blob:film', snapshotUrl: 'blob:cover' } } as ImMessage;
  const upload = vi.fn(async ({ name }: PickedFile) => `/object/${name}`);
  upload.mockResolvedValueOnce('/object/film').mockRejectedValueOnce(new Error('no connection'));

  await expect(uploadAttachments(message, files, upload)).rejects.toThrow('no connection');
  const { videoElem } = await uploadAttachments(message, files, upload);
  expect(videoElem).toEqual({ videoUrl: '/object/film', snapshotUrl: '/object/cover' });
  expect(upload.mock.calls.map(([{ name }]) => name)).toEqual(['film', 'cover', 'cover']);
});
