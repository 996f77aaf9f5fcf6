// @vitest-environment jsdom
import { act, renderHook, waitFor } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { setGroupPumping, useGroupPump } from './groupPump';
import { requestGroupPumpConfig, requestGroupPumpSwitch } from './groupPumpApi';

vi.mock('./groupPumpApi');

test('what is known of a group stays without a network, and goes with the right to it', async () => {
  const answer = vi.mocked(requestGroupPumpConfig).mockResolvedValue({ data: { isPumping: false } } as never);
  const { result } = renderHook(() => useGroupPump('g1'));
  await waitFor(() => expect(result.current).toEqual({ isPumping: false }));

  answer.mockRejectedValue(new Error('Network Error'));
  vi.mocked(requestGroupPumpSwitch).mockRejectedValue(new Error('Network Error'));
  await act(() => expect(setGroupPumping('g1', true)).rejects.toThrow('Network Error'));
  await waitFor(() => expect(answer).toHaveBeenCalledTimes(2));
  expect(result.current).toEqual({ isPumping: false });

  answer.mockRejectedValue({ errCode: 1002 });
  act(() => void window.dispatchEvent(new Event('online')));
  await waitFor(() => expect(result.current).toBeUndefined());
});
