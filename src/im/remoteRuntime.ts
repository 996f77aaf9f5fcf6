/*
 * Asks the server some seconds after the call which runtime the phone shell should use and stores
 * the answer through the plugin. The running core is left alone, and outside a shell with the
 * plugin nothing happens.
 */
import { apiBase } from '@/base/config';
import { newOperationID } from '@/base/ids';
import { VrelImSdk } from '@/base/plugins';
import { hasNativeImPlugin } from '@/base/runtime';
import { delay } from '@/base/timers';
import { bootMark } from '@/mobile/perf/bootMark';
import { readAndroidSdkRuntime } from './runtimeChoice';

const START_DELAY_MS = 5000;
/**
 * When the time is up, the request is aborted and ends in the `catch` below.
 */
const REQUEST_TIMEOUT_MS = 8000;

/** Lets the server choose which core the phone shell starts with next time. */
export async function fetchRemoteSdkRuntime(): Promise<void> {
  if (!hasNativeImPlugin()) return;
  await delay(START_DELAY_MS);
  try {
    const response = await fetch(`${apiBase}/client_config/get`, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json', operationID: newOperationID() },
      body: '{}',
      signal: AbortSignal.timeout(REQUEST_TIMEOUT_MS),
    });
    // A refused request becomes an empty record, whose missing `errCode` also fails the next
    // check.
    const answer: { errCode?: number; data?: { config?: unknown } } = response.ok ? await response.json() : {};
    if (answer.errCode !== 0) return;
    const { next } = await VrelImSdk.setRemoteRuntime({ value: readAndroidSdkRuntime(answer.data?.config) });
    bootMark(`sdk:remote-runtime-next-${next || 'default'}`);
  } catch {
    // The shell keeps the runtime that it has.
  }
}
