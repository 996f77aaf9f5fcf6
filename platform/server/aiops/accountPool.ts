/*
 * Holds the fixed lists from which new AI accounts get their name, gender, language, picture light
 * and way of life. The names are built once at load time from comma-separated strings, and a
 * name's language decides which half of LIFE_POOL fits it.
 */
import type { Light } from '@platform/server/seeds/landscape';

interface Draft {
  nickname: string;
  gender: 1 | 2;
  language: 'en' | 'zh';
}

/**
 * Nothing is trimmed, so a space after a comma would become part of the name.
 */
const names = (language: Draft['language'], gender: Draft['gender'], list: string): Draft[] =>
  list.split(',').map((nickname) => ({ nickname, gender, language }));

/** More than one operator may have accounts, in turns of the two languages. */
const ENGLISH = [
  ...names('en', 2, 'Maya Linden,Nora Vale,Freya Holm,Tess Marlow,Ida Brook,June Farrow,Clara Wick,Elsie Thorn'),
  ...names('en', 1, 'Jonas Reed,Theo Marsh,Felix Arden,Owen Pike,Hugo Lang,Milo Stone,Arlo Finch,Emil Voss'),
  ...names('en', 2, 'Lena Frost,Ruth Ames,Poppy Lane,Mina Dale,Vera North,Hazel Quill,Greta Moss,Alma Reyes'),
  ...names('en', 1, 'Nils Berg,Caleb Shore,Rufus Hale,Anton Grey,Silas Wren,Kit Rowan,Bram Oakes,Leo Winter'),
];
/**
 * The blocks follow the same order of genders as the English ones, so both names of a pair share a
 * gender: 'Jonas Reed' stands beside '老周'.
 */
const CHINESE = [
  ...names('zh', 2, '小满,青禾,阿宁,苏沐,林晚,知夏,安然,若溪'),
  ...names('zh', 1, '老周,大山,阿泽,子墨,江野,小北,一鸣,陈默'),
  ...names('zh', 2, '南枝,云朵,晓晴,米粒,半夏,听雨,书瑶,桃子'),
  ...names('zh', 1, '石头,阿川,远舟,小宇,方舟,木易,长风,阿坤'),
];
/**
 * The order counts, because free names are handed out from the front: 'Maya Linden', '小满', 'Nora
 * Vale', '青禾' and so on. An English name without a partner stands alone, but a Chinese one beyond
 * the length of ENGLISH would be lost.
 */
export const NAME_POOL: readonly Draft[] = ENGLISH.flatMap((english, index) => {
  const chinese = CHINESE[index];
  return chinese ? [english, chinese] : [english];
});

export const LIGHT_POOL: readonly Light[] = ['dawn', 'forest', 'sea', 'dusk', 'autumn', 'night'];

/** What a new account is like; whoever owns it can change everything. */
export const LIFE_POOL = {
  en: {
    regions: ['Bristol', 'Portland', 'Leeds', 'Galway', 'Hobart', 'Halifax'],
    occupations: ['Teacher', 'Gardener', 'Sound engineer', 'Nurse', 'Baker', 'Architect', 'Librarian'],
    interests: [
      'hiking, old maps',
      'cooking, markets',
      'cycling, coffee',
      'photography, birds',
      'board games, puzzles',
    ],
    personalities: ['Friendly and curious', 'Calm, thinks before writing', 'Quick with a joke', 'Practical and direct'],
    catchphrases: ['Fair enough', 'Why not', 'You bet', 'One step at a time', ''],
  },
  zh: {
    regions: ['杭州', '成都', '厦门', '昆明', '青岛', '苏州'],
    occupations: ['老师', '园艺师', '录音师', '护士', '烘焙师', '设计师', '图书管理员'],
    interests: ['徒步、旧地图', '做饭、逛菜市场', '骑车、咖啡', '摄影、观鸟', '桌游、拼图'],
    personalities: ['随和又好奇', '慢热，想好再说', '爱开玩笑', '实在、直接'],
    catchphrases: ['可以的', '有道理', '试试呗', '慢慢来', ''],
  },
} as const;
