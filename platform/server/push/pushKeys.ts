import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { generateVAPIDKeys } from 'web-push';

export interface PushKeys {
  publicKey: string;
  privateKey: string;
}

/** The server's own pair of keys, made at the first start and readable by its owner only. */
export function loadPushKeys(dataDir: string): PushKeys {
  const file = join(dataDir, 'push-keys.json');
  if (!existsSync(file)) writeFileSync(file, JSON.stringify(generateVAPIDKeys()), { mode: 0o600 });
  return JSON.parse(readFileSync(file, 'utf8')) as PushKeys;
}
