/*
 * Pins down the order in which `chooseSdkRuntime` weighs its facts and how `readAndroidSdkRuntime`
 * cleans the server's value.
 */
import { expect, test } from 'vitest';
import { chooseSdkRuntime, readAndroidSdkRuntime } from './runtimeChoice';

/**
 * Each row overrides only the facts it is about.
 */
const browser = { isElectron: false, isNative: false, workerFlag: undefined, supportsModuleWorker: true };

test.each([
  ['a browser', {}, 'worker'],
  ['an old browser', { supportsModuleWorker: false }, 'main'],
  ['a build without the worker', { workerFlag: '0' }, 'main'],
  ['the phone shell', { isNative: true, workerFlag: '0' }, 'native'],
  ['the desktop shell, whatever else is there', { isElectron: true, isNative: true }, 'electron'],
] as const)('%s', (_, facts, runtime) => {
  expect(chooseSdkRuntime({ ...browser, ...facts })).toBe(runtime);
});

// Case and spaces are forgiven; unknown values and a missing config both give an empty text.
test.each([
  [{ androidSdkRuntime: ' WASM ' }, 'wasm'],
  [{ androidSdkRuntime: 'native' }, 'native'],
  [{ androidSdkRuntime: 'other' }, ''],
  [undefined, ''],
])('the server asks for %o', (config, runtime) => {
  expect(readAndroidSdkRuntime(config)).toBe(runtime);
});
