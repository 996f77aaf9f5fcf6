// @vitest-environment jsdom
import { render, renderHook, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { useUserStore } from '@/store/useUserStore';
import FriendRequestsPage from './FriendRequestsPage';
import { useApplicationBadges } from './useApplicationBadges';

const request = vi.hoisted(() => ({ fromUserID: 'ann', toUserID: 'me', createTime: 5, handleResult: 0 }));
vi.mock('@/im/imsdk', () => ({
  IMSDK: {
    getFriendApplicationListAsRecipient: async () => ({ data: [request] }),
    getFriendApplicationListAsApplicant: async () => ({ data: [] }),
  },
}));
vi.mock('@/api/userApi', () => ({ findUsersFull: async () => ({ data: { users: [] } }) }));

test('a request that arrives while the page shows counts as seen', async () => {
  useUserStore.getState().updateSelfInfo({ userID: 'me' });
  render(<FriendRequestsPage />);
  const { result } = renderHook(useApplicationBadges);
  await screen.findByTestId('friend-request-row');
  expect(result.current.friend).toBe(0);
});
