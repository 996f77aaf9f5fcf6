import { sha256Hex } from '@/base/sha256';

/** Every password passes through here before it leaves the app: no server ever sees what was typed. */
export const transformPassword = (password: string): string => sha256Hex(password);
