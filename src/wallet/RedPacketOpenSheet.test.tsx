// @vitest-environment jsdom
import { fireEvent, render, screen, waitFor } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { showToast } from '@/ui/feedback';
import { RedPacketOpenSheet } from './RedPacketOpenSheet';
import { getRedPacketDetail, grabRedPacket, type RedPacket } from './walletApi';

vi.mock('./walletApi');
vi.mock('@/ui/feedback', () => ({ showToast: vi.fn() }));

const packet = { senderID: 'ben', scene: 'group', type: 'lucky', status: 'active' } as RedPacket;

test.each([
  ['a share that came without its answer', 120, 0],
  ['no share', -1, 1],
])('whoever has %s', async (_, selfAmountCents, errors) => {
  vi.mocked(showToast).mockClear();
  vi.mocked(getRedPacketDetail).mockResolvedValue({ packet, selfAmountCents }).mockResolvedValueOnce({ packet });
  vi.mocked(grabRedPacket).mockRejectedValue(new Error('Network Error'));
  const onLeave = vi.fn();
  const sender = { senderID: 'ben', senderName: 'Ben', senderFaceURL: '' };
  render(<RedPacketOpenSheet packetID="p" blessing="" {...sender} onLeave={onLeave} onClose={() => {}} />);
  fireEvent.click(await screen.findByTestId('packet-open-knob'));
  await waitFor(() => expect(onLeave).toHaveBeenCalledWith(expect.objectContaining({ selfAmountCents })));
  expect(showToast).toHaveBeenCalledTimes(errors);
});
