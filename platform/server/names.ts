import { z } from 'zod';
import { isLongerThan } from '@/format/graphemes';
import { hasBidiControl, isInvisibleOnly } from '@/format/text';

/** The longest names, in graphemes. */
const NICKNAME_MAX = 30;
const GROUP_NAME_MAX = 40;
const GROUP_NICKNAME_MAX = 16;
const ORG_NAME_MAX = 64;

const EMOJI_PART = '\\p{Extended_Pictographic}(?:\\p{Emoji_Modifier}|\\ufe0f|[\\u{e0020}-\\u{e007f}]+)?';
/** What joins an emoji together, and the joiners that some scripts are written with, are no hidden signs. */
const MEANT = `${EMOJI_PART}(?:\\u200d${EMOJI_PART})*|[0-9#*]\\ufe0f?\\u20e3|(?<=[\\p{Script=Arabic}\\p{M}])[\\u200c\\u200d]`;
const MEANT_OR_ANY = new RegExp(`(${MEANT})|.`, 'gsu');

/** Two names that look the same are the same: what cannot be seen is left out, and every space is an ordinary one. */
const withoutHidden = (text: string) =>
  text
    .replace(/\p{Zs}/gu, ' ')
    .replace(MEANT_OR_ANY, (char, meant?: string) => (meant || char === ' ' || !isInvisibleOnly(char) ? char : ''))
    .trim();

/** Letters and digits that look alike in some font or script, each before the one that stands for all of them. */
const LOOK_ALIKES =
  'аaαaɑaсcϲcԁdеeεeᴇeilіlιlılɪl1lӏlʟlłlмmᴍmոnпnоoοoօoᴏoøo0oрpρpгrʀrѕsтtτtᴛtυuսuνvѵvᴠv鈴铃員员統统賬账帳账號号錢钱專专務务團团線线戶户錄录驗验證证碼码';
const LETTER_FOR = new Map(Array.from(LOOK_ALIKES.matchAll(/(.)(.)/gu), ([, from = '', to = '']) => [from, to]));

/** What is left of a name for somebody who only glances at it. */
const shapeOf = (name: string) =>
  Array.from(name.normalize('NFKD').toLowerCase())
    .filter((char) => /[\p{L}\p{N}]/u.test(char) && !isInvisibleOnly(char))
    .map((char) => LETTER_FOR.get(char) ?? char)
    .join('')
    .replaceAll('rn', 'm');

const oneOf = (...names: string[]) => `(?:${names.map(shapeOf).join('|')})`;
/** What a name may be made longer with: small words, and digits as they look. */
const FILLING = `(?:${shapeOf('小')}|[\\dlo])`;
/** "孔雀铃" is the bell of a peacock; sparrows and larks have theirs, too. */
const BRAND = `(?:${shapeOf('vrelmoot')}|(?<![孔麻云])${shapeOf('雀铃')})`;
/** Only whoever works for a service calls himself by one of these… */
const STAFF = oneOf(
  ...['official', 'support', 'admin', 'administrator', 'moderator', 'staff', 'customer service', 'customer care'],
  ...['官方', '客服', '管理员', '工作人员'],
);
/** …with nothing else but these, or before a short Chinese name. */
const BESIDES = oneOf(
  ...['team', 'service', 'help', 'desk', 'security', 'center', 'centre', 'system', 'wallet', 'payments', 'payment'],
  ...['customer', 'account', 'login', 'code', 'verification', 'notice', 'notification', 'notifications'],
  ...['团队', '安全', '中心', '系统', '钱包', '支付', '账号', '账户', '服务', '在线', '人工', '专员', '助手', '客户'],
  ...['登录', '验证', '验证码', '通知', '消息'],
);
const OFFICE = `(?:${STAFF}|${BESIDES}|${FILLING})`;
/** Nor is anybody called by two of them. */
const NOTHING_BESIDES = `(?:${FILLING}*${BESIDES}){2,}${FILLING}*`;
/** The app takes their bearers for the system or a deleted account. */
const SYSTEM = oneOf('superadmin', 'usernotfound');

/** Its own name, and every name that begins with it and an office. */
const SERVICE_ITSELF = new RegExp(
  `^(?:the)?(?:${SYSTEM}$|${OFFICE}*${BRAND}${OFFICE}*$|${BRAND}${FILLING}*(?:${STAFF}|${BESIDES})|(?:${STAFF}|${BESIDES})${BRAND})`,
);
const SERVICE_OR_STAFF = new RegExp(
  `${BRAND}|^(?:the)?(?:${SYSTEM}|${OFFICE}*${STAFF}(?:${OFFICE}*|${OFFICE}*\\p{Script=Han}{1,3}${FILLING}*)|${NOTHING_BESIDES})$`,
  'u',
);

/** Offices in which people answer. */
const DESK = `(?:${STAFF}|${BESIDES}${oneOf('中心', '团队', '专员', '服务')})`;
/** "Official Ben" may be anybody, "Customer Service Ann" and "客服 Ann" are not. */
const DOUBTLESS = `(?:\\p{Script=Han}|${oneOf('customer service', 'customer care', 'customer support', 'support team')})`;
const STAFF_BY_NAME = new RegExp(
  `^${OFFICE}*${DESK}${OFFICE}*(?:\\p{Script=Han}{1,3}${FILLING}*|(?<=${DOUBTLESS})\\p{Script=Latin}+)$`,
  'u',
);

/** Whether a text may seem to come from the service. */
export const namesService = (text: string): boolean => new RegExp(BRAND).test(shapeOf(text));

/** Whether somebody who only glances at them takes one name for the other. */
export function looksLike(name: string, other: string): boolean {
  const shape = shapeOf(name);
  // of emoji no shape is left
  return shape ? shape === shapeOf(other) : name === other;
}

/** A name that others see, in the form in which it is stored. */
const nameField = (maxGraphemes: number, ...reserved: RegExp[]) =>
  z
    .string()
    .max(1000)
    .refine((text) => !hasBidiControl(text))
    .transform(withoutHidden)
    .refine((name) => !isLongerThan(name, maxGraphemes) && !reserved.some((names) => names.test(shapeOf(name))));

/** Beside the name of a person they look like the badge of a verified account. */
const withoutTicks = (name: string) => name.replace(/[\u2611\u2705\u2713\u2714\u{1f5f8}\u{1f5f9}]\ufe0f?/gu, '').trim();

const isVisible = (name: string) => /[^\p{C}\p{Z}\p{M}]/u.test(name);

/** People and their organisations never bear the name of the service: whoever reads it would trust them. */
export const nicknameField = nameField(NICKNAME_MAX, SERVICE_OR_STAFF, STAFF_BY_NAME)
  .transform(withoutTicks)
  .refine(isVisible);
/** It stands beside the badge of a verified account. */
export const orgNameField = nameField(ORG_NAME_MAX, SERVICE_OR_STAFF).transform(withoutTicks).refine(isVisible);
/** Groups may go without a name, and members without one of their own there. */
export const groupNameField = nameField(GROUP_NAME_MAX, SERVICE_ITSELF);
export const groupNicknameField = nameField(GROUP_NICKNAME_MAX, SERVICE_OR_STAFF, STAFF_BY_NAME).transform(
  withoutTicks,
);
