import type { Sdk, SdkConfig } from './sdkTypes';

let sdk: Sdk | null = null;

/** The one core of this page or worker; a second call gives the same object. */
export function getSDK(_config: SdkConfig): Sdk {
  sdk ??= { on() {}, off() {}, emit() {}, started: Promise.resolve(true), exited: new Promise(() => {}) };
  return sdk;
}
