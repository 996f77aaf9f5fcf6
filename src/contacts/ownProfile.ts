import type { ProfileChanges } from '@/api/userApi';
import { hasBidiControl, isInvisibleOnly } from '@/format/text';

/** in graphemes */
export const NICKNAME_MAX = 30;
export const SIGNATURE_MAX = 60;

/** One line without control characters. */
const cleanSignature = (text: string): string =>
  // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is taken out
  text.replace(/[\u0000-\u001f\u007f\u2028\u2029]/g, ' ').trim();

/** There is something to see, and nothing in it turns the text around it. */
export const isUsableNickname = (nickname: string): boolean => !isInvisibleOnly(nickname) && !hasBidiControl(nickname);

interface ProfileTexts {
  nickname: string;
  signature: string;
}

/** What differs from the saved profile. */
export function profileChanges(saved: ProfileTexts, typed: ProfileTexts): ProfileChanges {
  const nickname = typed.nickname.trim();
  const signature = cleanSignature(typed.signature);
  return {
    ...(nickname !== saved.nickname && { nickname }),
    ...(signature !== saved.signature && { signature }),
  };
}
