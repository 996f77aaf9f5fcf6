import { expect, test, vi } from 'vitest';
import { dataLayerHandlers } from './dataLayerHandlers';
import { SDK_EVENT_OWNERS } from './sdkEventOwners';

vi.mock('@/im/imsdk', () => ({ IMSDK: {}, isNativeImRuntime: false }));
vi.mock('@/messages/useMessageStore', () => ({}));
vi.mock('@/messages/previewText', () => ({}));

test('every event that the stores own has exactly one handler', () => {
  const owned = SDK_EVENT_OWNERS.filter(({ owner }) => owner === 'dataLayer').map(({ event }) => event);
  // The failure of a connection is told by its code, not by its data.
  expect(owned.sort()).toEqual([...Object.keys(dataLayerHandlers), 'OnConnectFailed'].sort());
});
