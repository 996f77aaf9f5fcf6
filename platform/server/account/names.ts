import { isLongerThan } from '@/format/graphemes';

const NICKNAME_MAX_GRAPHEMES = 30;
const BIDI_CONTROL = /[\u061c\u200e\u200f\u202a-\u202e\u2066-\u2069]/;
/** Letters that draw nothing although Unicode counts them among the visible ones. */
const BLANK_LETTERS = /[\u115f\u1160\u17b4\u17b5\u2800\u3164\uffa0]/g;
/** The app takes their bearers for the system, a deleted account or the official account. */
const RESERVED_NICKNAMES = new Set(['superadmin', 'usernotfound', 'vrelmoot', 'vrelmoot official', '雀铃', '雀铃官方']);

const isVisible = (text: string) => text.replace(/[\p{C}\p{Z}\p{M}]/gu, '').replace(BLANK_LETTERS, '') !== '';

export function isNickname(text: string) {
  const name = text.trim();
  return (
    text.length <= 1000 &&
    isVisible(name) &&
    !BIDI_CONTROL.test(name) &&
    !isLongerThan(name, NICKNAME_MAX_GRAPHEMES) &&
    !RESERVED_NICKNAMES.has(name.normalize('NFKC').toLowerCase())
  );
}

export const isAccountName = (text: string) => /^[A-Za-z0-9]{4,20}$/.test(text);

/** Mobile numbers of the Chinese mainland are checked closely, others by their length. */
export const isPhone = (areaCode: string, digits: string) =>
  /^\+\d{1,4}$/.test(areaCode) && (areaCode === '+86' ? /^1[3-9]\d{9}$/ : /^\d{4,14}$/).test(digits);
