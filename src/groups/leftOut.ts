import { readErrCode } from '@/api/errorText';
import type { PickerItem } from '@/components/picker/pickerRegistry';
import { formatNameList, listedNameCount } from '@/format/names';
import { i18n, tMobile } from '@/i18n/i18n';
import { showToast } from '@/ui/feedback';

/** Suspended or about to go, no such account, blocked, no friends: the server refuses when it can add nobody at all. */
const OUT_OF_REACH = new Set([1002, 1101, 1302, 1303]);

export const isOutOfReach = (error: unknown): boolean => OUT_OF_REACH.has(readErrCode(error) ?? 0);

/** Names those of the picked people who did not get into the group. */
export function tellLeftOut(
  picked: readonly Pick<PickerItem, 'id' | 'name'>[],
  leftOut: readonly string[] = picked.map(({ id }) => id),
  textKey = 'uirGroupLeftOut',
): void {
  const names = picked.filter(({ id }) => leftOut.includes(id)).map(({ name }) => name);
  if (names.length === 0) return;
  const listed = names.slice(0, listedNameCount(names.length));
  const others = (count: number) => tMobile('uirAiReplyScopeOthers', { count });
  showToast(tMobile(textKey, { names: formatNameList(listed, names.length, i18n.language, others) }), 'error');
}
