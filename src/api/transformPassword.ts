import { sha256 } from '@noble/hashes/sha2.js';
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js';

/**
 * Every password passes through here before it leaves the app: no server ever sees what was typed. The browser's own
 * digest is missing on plain HTTP addresses of a local network.
 */
export const transformPassword = (password: string): string => bytesToHex(sha256(utf8ToBytes(password)));
