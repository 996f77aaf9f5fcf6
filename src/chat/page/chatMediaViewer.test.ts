// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { createStore } from 'zustand';
import type { ImMessage } from '@/im/types';
import { openMediaViewer } from '@/media/mediaViewer';
import { newHistory } from '@/messages/historyState';
import { hearMessages, updateStoredMessage } from '@/messages/useMessageStore';
import { openChatMediaViewer } from './chatMediaViewer';

vi.mock('@/media/mediaViewer', () => ({ openMediaViewer: vi.fn() }));

test('a photo that is sent while the viewer is open is shown and forwarded from the server', () => {
  const photo = (url: string) =>
    ({ clientMsgID: 'photo', contentType: 102, pictureElem: { sourcePicture: { url } } }) as ImMessage;
  const sending = photo('blob:photo');
  hearMessages(createStore(() => newHistory('chat', [sending])));
  const onForward = vi.fn();
  openChatMediaViewer([sending], sending, { onForward });
  const [entries, , menu, life] = vi.mocked(openMediaViewer).mock.lastCall ?? [];
  expect(entries?.[0]?.src).toBe('blob:photo');

  updateStoredMessage(photo('/object/photo.jpg'));
  expect(life?.entryAt(0)?.src).toContain('/object/photo.jpg');
  if (menu) menu.forward?.onSelect(0);
  expect(onForward).toHaveBeenCalledWith(photo('/object/photo.jpg'));
});
