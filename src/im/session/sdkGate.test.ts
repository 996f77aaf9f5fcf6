/*
 * Checks that a routine call through the gate logs nothing on success and one line on failure.
 */
import { expect, test, vi } from 'vitest';
import { diagEntries } from '@/diagnostics/diagLog';
import { gatedSdkCall } from './sdkGate';

vi.mock('@/im/imsdk', () => ({ IMSDK: {}, isNativeImRuntime: false }));

test('a call that comes again and again leaves a line in the log only when it fails', async () => {
  // Durations vary between runs, so they are masked before comparing.
  const lines = () => diagEntries().map(({ msg }) => msg.replace(/\d+ms/, '…'));
  await gatedSdkCall('bgStatus', 'beat', async () => {}, { isRoutine: true });
  expect(lines()).toEqual([]);
  await gatedSdkCall('bgStatus', 'beat', () => Promise.reject(new Error('gone')), { isRoutine: true });
  expect(lines()).toEqual(['beat failed in …: Error: gone']);
});
