import { readLocal, writeLocal } from '@/base/storage';

const LAST_ATTEMPT_KEY = 'vq.update.lastAttemptAt';
const IGNORED_KEY = 'vq.update.ignored';

export const readLastAttemptAt = (): number => Number(readLocal(LAST_ATTEMPT_KEY)) || 0;
export const writeLastAttemptAt = (at: number): void => void writeLocal(LAST_ATTEMPT_KEY, String(at));

/** Version and build of the update that the person does not want to hear of. */
export const readIgnoredVersion = (): string | null => readLocal(IGNORED_KEY);
export const writeIgnoredVersion = (key: string): void => void writeLocal(IGNORED_KEY, key);
export const versionKeyOf = ({ version, build }: { version: string; build: string }): string => `${version}+${build}`;
