// @vitest-environment jsdom
import { render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { findUsersFull } from '@/api/userApi';
import type { ImFriend } from '@/im/types';
import { useContactStore } from '@/store/useContactStore';
import RedPacketDetailPage from './RedPacketDetailPage';
import { getRedPacketDetail, type RedPacket } from './walletApi';

vi.mock('./walletApi');
vi.mock('@/api/userApi');
// nothing has a size here
vi.mock('@/ui/useBottomFill', () => ({ useBottomFill: () => {} }));

test('friends go by the names that one gave them, and others by those that the packet brings', async () => {
  vi.mocked(findUsersFull).mockReturnValue(new Promise(() => {}));
  useContactStore.setState({ friendList: [{ userID: 'ben', nickname: 'Ben', remark: 'Uncle Ben' } as ImFriend] });
  const packet = { senderID: 'ben', scene: 'group', type: 'equal', status: 'active' } as RedPacket;
  const claims = [{ claimerID: 'cleo', nickname: 'Cleo', faceURL: '', amountCents: 5 }];
  vi.mocked(getRedPacketDetail).mockResolvedValue({ packet, senderNickname: 'Ben', claims });
  render(<RedPacketDetailPage />);
  expect(await screen.findByText('Cleo')).toBeTruthy();
  expect(screen.getByRole('img', { name: 'Uncle Ben' })).toBeTruthy();
});
