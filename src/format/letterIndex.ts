import { PINYIN_INITIALS } from './pinyinInitials';

/** Words whose first character is read differently in them than alone. */
const INDEX_WORD_OVERRIDES: Record<string, string> = {
  B: '屏弃 屏息 屏气 屏除 曝光 泌阳 秘鲁 裨益 裨补',
  C: '剿袭 剿说 单于 攒动 攒射 重叠 重唱 重复 重峦叠嶂 重庆 重新 重来 重沓 重洋 重申 重载 重逢 重阳 重霄',
  D: '弹药 提防 调换 调查',
  E: '阿弥陀佛 阿胶 阿谀 阿附',
  G: '涡河 芥蓝菜',
  H: '巷道 溃脓 行伍 行市 镐京',
  J: '奇偶 奇数 校勘 校对 校样 校正 校订 系绳子 系鞋带 给予 龟裂',
  K: '会计 吭声',
  L: '弄堂',
  P: '便宜 否极泰来 扁舟 扒手 扒草 骠勇 骠骑',
  Q: '卡子 苣荬菜 龟兹',
  S: '刹车 尿脬 折本 歙县 率领 禅让',
  W: '圩子',
  X: '厦门 浒墅关 畜产 畜养 畜牧 省亲 荨麻 莘庄',
  Y: '乐器 乐曲 乐谱 吁求 尉犁 尉迟 蔚县',
  Z: '传记 属意 属文 属望 枞阳 粘贴 轧辊 轧钢 颤栗',
};
const LETTER_OF_WORD = new Map(
  Object.entries(INDEX_WORD_OVERRIDES).flatMap(([letter, words]) => words.split(' ').map((word) => [word, letter])),
);
const LONGEST_WORD = Math.max(...Array.from(LETTER_OF_WORD.keys(), (word) => word.length));

/** The traditional characters of those words, and the simplified ones in the same places. */
const TRADITIONAL =
  '來係傳動單對屬巒帶廈彈彌慶換攢數於會棄極樂樅樣氣渦滸潰產疊禪籲給縣繩聲膠膿茲莊蕁蕒藍藥補複襲親訂計記說調諛譜讓貼車軋載輥遝遲鋼鎬門關陽領顫養騎驃魯龜';
const SIMPLIFIED =
  '来系传动单对属峦带厦弹弥庆换攒数于会弃极乐枞样气涡浒溃产叠禅吁给县绳声胶脓兹庄荨荬蓝药补复袭亲订计记说调谀谱让贴车轧载辊沓迟钢镐门关阳领颤养骑骠鲁龟';

const INDEX_SPECIAL_LETTERS: Record<string, string> = { ı: 'I', ſ: 'S', 〇: 'L' };

const FIRST_HAN = 0x4e00;

const simplified = (char: string) => SIMPLIFIED[TRADITIONAL.indexOf(char)] ?? char;

function overriddenLetterOf(name: string): string | undefined {
  const start = Array.from(name.slice(0, LONGEST_WORD), simplified).join('');
  for (let length = 2; length <= start.length; length++) {
    const letter = LETTER_OF_WORD.get(start.slice(0, length));
    if (letter) return letter;
  }
  return undefined;
}

/** The letter, "A" to "Z" or "#", under which a name is listed. */
export function indexLetterOf(name: string): string {
  const first = name[0];
  if (!first) return '#';
  if (/[a-z]/i.test(first) && first < '\u0080') return first.toUpperCase();
  return (
    overriddenLetterOf(name) ?? PINYIN_INITIALS[name.charCodeAt(0) - FIRST_HAN] ?? INDEX_SPECIAL_LETTERS[first] ?? '#'
  );
}

export interface LetterGroup<T> {
  letter: string;
  items: T[];
}

/** Chinese names by their reading, others by the alphabet. */
const { compare } = new Intl.Collator('zh');

/** Groups in the order of the alphabet, "#" last, and the items of each in the order of their names. */
export function groupByIndexLetter<T>(items: readonly T[], nameOf: (item: T) => string): LetterGroup<T>[] {
  const groups = new Map<string, T[]>();
  for (const item of items) {
    const letter = indexLetterOf(nameOf(item));
    const group = groups.get(letter);
    if (group) group.push(item);
    else groups.set(letter, [item]);
  }
  const rank = (letter: string) => (letter === '#' ? '~' : letter);
  return Array.from(groups, ([letter, grouped]) => ({
    letter,
    items: grouped.sort((a, b) => compare(nameOf(a), nameOf(b))),
  })).sort((a, b) => (rank(a.letter) < rank(b.letter) ? -1 : 1));
}
