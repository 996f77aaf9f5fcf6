import { createHash, randomBytes, randomInt, scrypt, timingSafeEqual } from 'node:crypto';
import { createSlots } from '@platform/server/slots';

const HASH_BYTES = 32;

/** Of the four threads that also read files. */
const inSlot = createSlots(2);

const slowHash = (secret: string, salt: Buffer) =>
  inSlot(
    () =>
      new Promise<Buffer>((resolve, reject) => {
        scrypt(secret, salt, HASH_BYTES, (error, key) => (error ? reject(error) : resolve(key)));
      }),
  );

/** Passwords, PINs and security answers are kept in this form only. */
export async function hashSecret(secret: string): Promise<string> {
  const salt = randomBytes(16);
  return `${salt.toString('base64')}.${(await slowHash(secret, salt)).toString('base64')}`;
}

export async function isSecret(secret: string, stored: string): Promise<boolean> {
  const [salt = '', hash = ''] = stored.split('.');
  const expected = Buffer.from(hash, 'base64');
  const actual = await slowHash(secret, Buffer.from(salt, 'base64'));
  return expected.length === actual.length && timingSafeEqual(expected, actual);
}

/** The comparison takes a while: a secret that was replaced meanwhile counts as wrong. */
export async function isPresentSecret(secret: string, read: () => string | undefined): Promise<boolean> {
  const stored = read() ?? '';
  return (await isSecret(secret, stored)) && read() === stored;
}

/** A password as the app sends it: never the text itself. */
export const passwordOf = (text: string) => createHash('sha256').update(text).digest('hex');

export const newToken = () => randomBytes(32).toString('base64url');
/** Unguessable secrets need no slow hash. */
export const tokenHash = (token: string) => createHash('sha256').update(token).digest('base64url');

/**
 * How a device is named to all others: its ID itself is all that makes it trusted, and would let whoever reads the
 * list sign in as that device. It keeps this name when it takes another ID.
 */
export const deviceHandle = ({ userID, trustedAt }: { userID: string; trustedAt: number }) =>
  createHash('sha256').update(`${userID} ${trustedAt}`).digest('hex').slice(0, 32);

export const isDeviceHandle = (text: string) => /^[0-9a-f]{32}$/.test(text);

export const newID = () => randomBytes(12).toString('hex');
export const newCode = (digits: number) => String(randomInt(10 ** digits)).padStart(digits, '0');

/** Letters and digits that nobody mistakes for each other. */
export function newReadableCode(length: number) {
  const letters = 'abcdefghjkmnpqrstuvwxyz23456789';
  return Array.from({ length }, () => letters[randomInt(letters.length)]).join('');
}
