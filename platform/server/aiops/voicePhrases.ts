/*
 * Holds the sentences a persona can say and the patterns by which descriptions and questions are
 * read. The sentences are kept per language, while a pattern mixes English and Chinese words and
 * is tested without knowing the language. voiceManners.ts runs MANNERS and NEGATION over single
 * clauses; voiceKnowledge.ts runs ABOUT_QUESTIONS over a whole message and NEGATION over the
 * clauses of a boundary. The patterns have no g flag, so test() keeps no position between calls
 * and they can be shared.
 */
import type { ReplyLanguage } from '@/aiops/reply/replyConfig';

/**
 * The lists differ in length between languages, three warm sentences in English but two in
 * Japanese, so an index has to be taken from the list at hand.
 */
type Lines = readonly string[];
/**
 * A language added to ReplyLanguage fails to compile here until every table has an entry for it.
 */
type InAll<T> = Record<ReplyLanguage, T>;

/** What the settings of a persona add to a sentence. */
export const TOUCHES: InAll<Record<'warmth' | 'humor' | 'indirect' | 'stranger' | 'close' | 'question', Lines>> = {
  en: {
    warmth: ['It is good to hear from you.', 'Take care of yourself, will you?', 'That means a lot to me.'],
    humor: ['My cat disagrees, but she always does.', 'I would put that on a mug.', 'Do not quote me on that.'],
    indirect: ['If I may say so:', 'Just a thought:', 'I could be wrong here:'],
    stranger: ['Thank you for your message.', 'How nice of you to write.'],
    close: ['There you are, my dear.', 'Only you, my dear.'],
    question: ['And you?', 'What do you think?'],
  },
  zh: {
    warmth: ['看到你的消息真好。', '照顾好自己，好吗？', '这对我很重要。'],
    humor: ['我家猫不同意，不过它从来不同意。', '这句可以印在杯子上。', '别说是我说的。'],
    indirect: ['不知道说得对不对，', '随便说说，', '也许是我想多了，'],
    stranger: ['谢谢你的来信。', '很高兴收到你的消息。'],
    close: ['亲爱的，你来啦。', '还是你最懂我。'],
    question: ['你呢？', '你觉得呢？'],
  },
  ja: {
    warmth: ['連絡くれてうれしい。', '体に気をつけてね。'],
    humor: ['うちの猫は反対みたいだけど。', 'ここだけの話ね。'],
    indirect: ['違うかもしれないけど、', 'なんとなくだけど、'],
    stranger: ['ご連絡ありがとうございます。'],
    close: ['待ってたよ、大好きな人。'],
    question: ['あなたは？'],
  },
  ko: {
    warmth: ['연락 줘서 기뻐.', '몸 잘 챙겨.'],
    humor: ['우리 고양이는 반대래.', '내가 말했다고 하지 마.'],
    indirect: ['틀릴 수도 있지만,', '그냥 내 생각인데,'],
    stranger: ['연락 주셔서 감사합니다.'],
    close: ['왔구나, 기다렸어.'],
    question: ['너는?'],
  },
};

/** What somebody says who has such a flaw; the last one stands for all that are not listed. */
export const FLAWS: readonly (readonly [flaw: RegExp, words: InAll<string>])[] = [
  [
    /worr|anxious|nervous|担心|焦虑|紧张/i,
    {
      en: 'Write to me when you are home, please.',
      zh: '到家了跟我说一声。',
      ja: '着いたら連絡してね。',
      ko: '도착하면 연락해.',
    },
  ],
  [
    /\blate\b|slow|forget|for an hour|慢|晚|忘|一个小时/i,
    {
      en: 'Sorry, that took me a while.',
      zh: '抱歉，想了半天才回。',
      ja: '返事が遅くなってごめん。',
      ko: '답이 늦어서 미안해.',
    },
  ],
  [
    /talk|chatter|interrupt|rambl|聊|话多|啰嗦|插嘴/i,
    {
      en: 'Listen to me, I am rambling again.',
      zh: '看我，又说多了。',
      ja: 'また話しすぎた。',
      ko: '내가 또 말이 많네.',
    },
  ],
  [
    /leave|disappear|离场|消失/i,
    { en: 'I have to run in a minute.', zh: '我一会儿得先走了。', ja: 'もうすぐ行かなきゃ。', ko: '곧 가 봐야 해.' },
  ],
  [
    /gets? up|early bird|早起|起床/i,
    {
      en: 'I have been up since five.',
      zh: '我五点就起来了。',
      ja: '五時から起きてるよ。',
      ko: '다섯 시부터 깨어 있어.',
    },
  ],
  [
    /./,
    { en: 'I know, that is just how I am.', zh: '我这个人就这样。', ja: '私ってこうなんだ。', ko: '내가 원래 이래.' },
  ],
];

/** What is answered to a question that lies beyond the persona's knowledge. */
export const BEYOND: InAll<string> = {
  en: 'I had better say nothing about that, I would only guess.',
  zh: '这个我不好说，就不乱讲了。',
  ja: 'それは分からないから、適当なことは言えない。',
  ko: '그건 잘 몰라서 함부로 말 못 하겠어.',
};

/**
 * The first pattern of a row in MANNERS goes before its opposite when both match a clause. Rows
 * without an opposite become false through a negation alone: "no emojis" gives emoji: false, while
 * silence leaves it undefined.
 */
export type Manner = 'brief' | 'formal' | 'lively' | 'emoji' | 'questions' | 'typos';

/** How a description of somebody's way of talking is read: the words for a manner, and those for its opposite. */
export const MANNERS: readonly (readonly [Manner, RegExp, RegExp?])[] = [
  [
    'brief',
    /\b(short|brief|concise|terse|few words)\b|简短|简洁|句子短|短句|话少/i,
    /\b(long|detailed|wordy|talkative|full of)\b|详细|话多|长句|语速快/i,
  ],
  [
    'formal',
    /\b(formal|polite|courteous|respectful)\b|正式|礼貌|客气|敬语/i,
    /\b(casual|slang|informal|relaxed|sloppy)\b|随意|口语|随便|网络用语/i,
  ],
  [
    'lively',
    /\b(lively|cheerful|excited|loud|exclamation|outgoing)\b|活泼|开朗|热情|感叹号/i,
    /\b(calm|dry|quiet|serious|measured)\b|语气平|平静|冷淡|严肃|慢热/i,
  ],
  ['emoji', /\b(emojis?|smileys?|playful|jokes?)\b|表情|颜文字|爱开玩笑/i],
  ['questions', /\b(asks?|questions?|curious)\b|提问|反问|好奇|问一/i],
  ['typos', /\b(typos?|misspells?|spelling)\b|错别字|打错|手滑/i],
];

/**
 * Judged clause by clause, so "never rude, very formal" does not negate formal. The Chinese
 * characters stand outside \b, which knows only Latin letters, digits and the underscore and would
 * find no border between them.
 */
export const NEGATION = /\b(no|not|never|nothing|without|hardly|rarely|avoids?)\b|n't\b|[不没无别]|很少/i;

/**
 * inManner picks by the length of the text before its changes, so the same sentence gets the same
 * emoji: 6 characters give 6 % 4 = 2, the third one. The list must not become empty, or
 * "undefined" would be appended.
 */
export const EMOJIS = ['😊', '😄', '✨', '🙃'] as const;

/** What a persona can tell about itself, and how it is asked for. */
export const ABOUT_QUESTIONS = {
  name: /\b(your name|call you|who are you)\b|你叫什么|怎么称呼|你是谁/i,
  age: /\b(how old are you|your age)\b|你多大|你几岁|你的年龄/i,
  gender: /\bare you (an? )?(man|woman|girl|guy|boy|male|female)\b|你是男|你是女/i,
  work: /\b(what do you do|about yourself|your job)\b|你是?做什么|你的工作|介绍一下/i,
  home: /\bwhere (are you from|do you live)\b|你是哪里人|你住哪|你住在哪/i,
  interests: /\b(hobby|hobbies|interests|free time)\b|爱好|兴趣|平时喜欢/i,
  past: /\b(your (past|story|life|childhood)|you grow up)\b|你的(过去|经历|故事)|你小时候|你以前/i,
  reasons: /\bwhy (do|are|did) you\b|你为什么|你怎么会/i,
} as const;

/**
 * The order of the keys matters, as knownAnswer takes the first topic that matches and has a text.
 * "Who are you, and how old are you?" is answered with the name, or with the age if no name is
 * written down.
 */
export type About = keyof typeof ABOUT_QUESTIONS;
