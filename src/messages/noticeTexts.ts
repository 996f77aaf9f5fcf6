/*
 * Turns the untyped data of an official notice into a title and a content. A key that the app
 * knows picks built-in translations, filled from the notice's params; other notices use the texts
 * that they bring for a language, then their own plain title and content. Built-in words follow
 * the language that i18n is set to, while the language argument picks among the brought texts and
 * sets the separator of a list.
 */
import { ACCOUNT_DELETION_REJECTED, DELETION_BLOCKER_KEYS, parseDeletionBlockers } from '@/api/deletionNotice';
import { fieldsOf, textOf } from '@/base/records';
import { serverNow } from '@/base/serverClock';
import { padTwo } from '@/format/timeTexts';
import { t } from '@/i18n/i18n';
import { isChinese } from '@/i18n/localePreference';

const VERIFICATION_NOTICE_PREFIX = 'verification.notify.';

export interface OfficialNoticeTexts {
  title: string;
  /**
   * May hold two lines: built-in bodies are joined to their note with a line break.
   */
  content: string;
}

/** "03-07 09:05", with the year in front when it is another one. */
export function noticeTimeText(timestamp: number, now: number): string {
  // All parts, the year included, are read in the device's time zone, so near New Year the zone
  // decides whether the year is shown.
  const time = new Date(timestamp);
  const year = time.getFullYear() === new Date(now).getFullYear() ? '' : `${time.getFullYear()}-`;
  const day = `${padTwo(time.getMonth() + 1)}-${padTwo(time.getDate())}`;
  return `${year}${day} ${padTwo(time.getHours())}:${padTwo(time.getMinutes())}`;
}

/** The server writes times as numbers or as texts that hold one. */
function timeTextOf(value: unknown): string {
  const time = typeof value === 'string' && value.trim() ? Number(value) : value;
  // Words that are no number become NaN and give '', as do zero and negative times.
  return typeof time === 'number' && Number.isFinite(time) && time > 0 ? noticeTimeText(time, serverNow()) : '';
}

/**
 * The login code is deliberately not among these values, so no translation can print it.
 */
const deviceValues = (params: Record<string, unknown>, time: unknown) => ({
  deviceName: textOf(params.deviceName),
  region: textOf(params.region) || t('settings_devices.region.unknown'),
  time: timeTextOf(time),
});

function deletionRejectedText(data: Record<string, unknown>, language: string): string {
  const { reason, codes } = parseDeletionBlockers(data);
  // A written reason wins; the codes are listed only without one.
  if (reason) return t('officialNotice.accountDeletionRejected', { reason });
  // Looks at own keys only, or a code such as 'toString' would find an inherited function. Unknown
  // codes are dropped without a trace.
  const blockers = codes.flatMap((code) =>
    Object.hasOwn(DELETION_BLOCKER_KEYS, code) ? DELETION_BLOCKER_KEYS[code] : [],
  );
  const items = blockers.map((key) => t(key ?? '')).join(isChinese(language) ? '、' : '; ');
  return t('officialNotice.accountDeletionBlocked', { items });
}

/**
 * " zh_CN " becomes "zh-cn", so tags compare whatever their case or separator.
 */
const normalTag = (tag: string) => tag.trim().toLowerCase().replaceAll('_', '-');
const languageOf = (tag: string) => normalTag(tag).split('-')[0];

/** The texts for a language tag, else those for another form of its language. */
function localeEntryOf(locales: unknown, tag: string): Record<string, unknown> | undefined {
  // An empty tag would otherwise match an entry whose key is empty too.
  if (!normalTag(tag)) return undefined;
  const entries = Object.entries(fieldsOf(locales));
  // The full tag goes first: with "en-US" and "en-GB" brought along, "en-GB" finds its own texts,
  // while "en-AU" takes whichever English entry stands first.
  const found =
    entries.find(([key]) => normalTag(key) === normalTag(tag)) ??
    entries.find(([key]) => languageOf(key) === languageOf(tag));
  return found && fieldsOf(found[1]);
}

/** The words of an official notice: built-in ones by its key, else those that it brings along. */
export function resolveOfficialNotice(notice: unknown, language: string): OfficialNoticeTexts {
  const data = fieldsOf(notice);
  const params = fieldsOf(data.params);
  const key = textOf(data.i18nKey);
  switch (key) {
    case 'welcome':
      return { title: t('placeholder.officialWelcomeTitle'), content: t('placeholder.officialWelcomeBody') };
    case 'login_new_device':
      return {
        title: t('placeholder.officialLoginNewDeviceTitle'),
        content: t('placeholder.officialLoginNewDeviceBody'),
      };
    case 'password_reset': {
      const body = t('official.passwordReset.body', { deviceName: textOf(params.deviceName) });
      return { title: t('official.passwordReset.title'), content: `${body}\n${t('official.passwordReset.note')}` };
    }
    case 'device_recovery_requested': {
      const body = t('official.deviceRecovery.body', deviceValues(params, params.eligibleAt));
      return { title: t('official.deviceRecovery.title'), content: `${body}\n${t('official.deviceRecovery.note')}` };
    }
    case 'device_verify_code': {
      const body = t('official.deviceVerifyCode.body', deviceValues(params, params.requestedAt));
      return {
        title: t('official.deviceVerifyCode.title'),
        content: `${body}\n${t('official.deviceVerifyCode.note')}`,
      };
    }
    case ACCOUNT_DELETION_REJECTED:
      return { title: t('accountDeletion.title'), content: deletionRejectedText(data, language) };
  }
  // The notice's key is itself the translation key, so each verification notice needs a
  // translation under exactly that name.
  if (key.startsWith(VERIFICATION_NOTICE_PREFIX)) {
    return { title: t('verification.title'), content: t(key, { reason: textOf(params.reason) }) };
  }
  // The default language is asked only when the app's language has no entry at all. An entry that
  // lacks a content takes it from the notice itself, not from the default language.
  const entry = localeEntryOf(data.locales, language) ?? localeEntryOf(data.locales, textOf(data.defaultLocale));
  return {
    title: textOf(entry?.title) || textOf(data.title),
    content: textOf(entry?.content) || textOf(data.content),
  };
}
