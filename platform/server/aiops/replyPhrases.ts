/*
 * Holds the sentences that voices are put together from, and the patterns that guess a topic.
 * Lists are read by an index that wraps around, so they may differ in length between languages,
 * but an empty one would yield an empty sentence. When a voice names no known purpose, the first
 * matching entry of `MOODS` wins: "too tired for the exam" is comfort, not motivate, and without a
 * match the topic is casual. The patterns carry no g flag, so repeated tests keep no position.
 * Word boundaries surround only the English words, as they do not work next to Chinese characters.
 */
import type { PersonaTopic, ReplyLanguage } from '@/aiops/reply/replyConfig';

/**
 * Keys the openers and first words, so a new member needs lists in all four languages before the
 * types agree. A voice stores its character as plain text, and `characterOf` turns whatever it
 * does not list into "gentle", so a new member has to be added there too. Full answers give the
 * openers four slots: four English lines fill one each, two Japanese lines two each, and a fifth
 * line would be heard only from a voice that knows few words of the language. There the opener is
 * the whole answer: index 10 in a list of four gives entry 2, "Take your time."
 */
export type Character = 'gentle' | 'lively' | 'cool' | 'cute';

/** How each character begins. */
export const OPENERS: Record<ReplyLanguage, Record<Character, readonly string[]>> = {
  en: {
    gentle: ['Mm, I see.', 'Thank you for telling me.', 'Take your time.', 'I am listening.'],
    lively: ['Oh, hello!', 'Ooh, tell me more!', 'Right, right!', 'Oh, you!'],
    cool: ['Noted.', 'Fair.', 'Sure.', 'Makes sense.'],
    cute: ['Aww…', 'Ooh…', 'Hmm hmm…', 'Eep!'],
  },
  zh: {
    gentle: ['嗯，我明白。', '谢谢你告诉我。', '慢慢说，不急。', '我在听。'],
    lively: ['哎，你好呀！', '快多说点！', '对对对！', '哎哟！'],
    cool: ['知道了。', '也对。', '行。', '有道理。'],
    cute: ['呀……', '哎呀，', '嗯嗯，', '唔……'],
  },
  ja: {
    gentle: ['うん、わかるよ。', '話してくれてありがとう。'],
    lively: ['いいね！', 'もっと聞かせて！'],
    cool: ['了解。', 'なるほど。'],
    cute: ['ふふ、', 'わあ、'],
  },
  ko: {
    gentle: ['응, 이해해.', '말해 줘서 고마워.'],
    lively: ['오, 좋은데!', '더 얘기해 줘!'],
    cool: ['알겠어.', '그렇구나.'],
    cute: ['헤헤,', '우와,'],
  },
};

/** What is said for each purpose, whatever the other person wrote. */
export const ANSWERS: Record<ReplyLanguage, Record<PersonaTopic, readonly string[]>> = {
  en: {
    casual: [
      'How did the rest of your day go?',
      'I was just making tea. What are you up to?',
      'That sounds like a story for a longer walk.',
      'Same here, more or less. Any plans for the weekend?',
      'You always find something. What happened next?',
      'I would have done the same, honestly.',
    ],
    companion: [
      'I am around tonight, write whenever you like.',
      'You do not have to be on your own with that.',
      'Have you eaten something yet?',
      'I thought of you earlier. Good that you wrote.',
      'Tell me one small thing that was nice today.',
      'I will still be here tomorrow, too.',
    ],
    comfort: [
      'That sounds heavy. You do not need to solve it tonight.',
      'It is all right to be tired of it.',
      'You have carried this for a while, have you not?',
      'Nobody would have found that easy.',
      'Breathe out first. The rest can wait a little.',
      'I am sorry that it went like that.',
    ],
    confession: [
      'To be honest, I look forward to your messages.',
      'I do not say this often, but you matter to me.',
      'It is easier to be myself when I write with you.',
      'I kept thinking about what you said last time.',
      'You may ask me that straight, and I will answer straight.',
      'I would rather tell you the truth than something pretty.',
    ],
    attract: [
      'Careful, I might start waiting for your messages.',
      'I have an answer to that, but not for free.',
      'You are more interesting than my book, and it is a good book.',
      'Guess what I was smiling about just now.',
      'Keep talking like that and I will have to buy you a coffee.',
      'Some things I only tell in person.',
    ],
    motivate: [
      'One small step today is enough. Which one is it?',
      'You have done harder things than this.',
      'Start with ten minutes, then decide again.',
      'It does not have to be good yet, it only has to begin.',
      'I bet you are further than you think.',
      'Tell me tonight how far you got.',
    ],
  },
  zh: {
    casual: [
      '今天后来怎么样？',
      '我刚泡好茶，你在忙什么？',
      '这个故事得边散步边讲。',
      '我也差不多。周末有安排吗？',
      '你总能碰上有意思的事，然后呢？',
      '换成我大概也会这么做。',
    ],
    companion: [
      '今晚我都在，想说就说。',
      '这件事不用你一个人扛。',
      '吃饭了没有？',
      '刚才还想到你，正好你就来了。',
      '说一件今天让你开心的小事吧。',
      '明天我也还在这儿。',
    ],
    comfort: [
      '听着就很累，今晚先不用想办法。',
      '觉得烦是很正常的。',
      '你已经撑了挺久了吧？',
      '换谁都不容易。',
      '先好好喘口气，别的晚点再说。',
      '事情变成这样，我也替你难过。',
    ],
    confession: [
      '说实话，我挺盼着你的消息的。',
      '这话我不常说：你对我很重要。',
      '跟你聊天，我更像自己。',
      '你上次说的话，我一直记着。',
      '你直接问，我就直接答。',
      '比起好听的，我更想跟你说真话。',
    ],
    attract: [
      '小心，我可能会开始等你的消息。',
      '答案我有，不过不能白说。',
      '你比我手上这本书有意思，这本书还挺好看的。',
      '猜猜我刚才在笑什么。',
      '再这么聊下去，我得请你喝咖啡了。',
      '有些话，我只当面说。',
    ],
    motivate: [
      '今天走一小步就够了，先走哪一步？',
      '比这更难的你都做到过。',
      '先做十分钟，再决定要不要继续。',
      '不用一开始就做好，先开始就行。',
      '你其实比自己以为的走得更远。',
      '晚上告诉我进展到哪儿了。',
    ],
  },
  ja: {
    casual: ['今日はあれからどうだった？', '今お茶をいれたところ。何してるの？', '週末の予定はある？'],
    companion: ['今夜はずっといるから、いつでも話して。', 'ごはんはもう食べた？', '明日もここにいるよ。'],
    comfort: ['それは大変だったね。今夜は休んで。', '疲れて当然だよ。', 'まずは深呼吸しよう。'],
    confession: ['正直、あなたの連絡を待ってた。', 'あなたは大切な人だよ。', 'この前の言葉、ずっと覚えてる。'],
    attract: ['気をつけて、待つようになっちゃうから。', '答えはあるけど、ただじゃ教えない。', '続きは会ったときにね。'],
    motivate: ['今日は一歩だけで十分。', 'まず十分だけやってみよう。', '思っているより進んでいるよ。'],
  },
  ko: {
    casual: ['오늘 그 뒤로 어땠어?', '방금 차 끓였어. 뭐 하고 있어?', '주말에 계획 있어?'],
    companion: ['오늘 밤엔 계속 있으니까 언제든 말해.', '밥은 먹었어?', '내일도 여기 있을게.'],
    comfort: ['정말 힘들었겠다. 오늘은 쉬어도 돼.', '지치는 게 당연해.', '우선 숨부터 크게 쉬자.'],
    confession: ['솔직히 네 메시지를 기다렸어.', '넌 나한테 소중한 사람이야.', '지난번에 한 말, 계속 기억하고 있어.'],
    attract: ['조심해, 네 연락을 기다리게 될지도 몰라.', '답은 있는데 공짜는 아니야.', '나머지는 만나서 얘기할게.'],
    motivate: ['오늘은 한 걸음이면 충분해.', '먼저 십 분만 해 보자.', '생각보다 많이 왔어.'],
  },
};

/** To somebody who has been silent for some days. */
export const FIRST_WORDS: Record<ReplyLanguage, Record<Character, readonly string[]>> = {
  en: {
    gentle: ['It has been a few days. How are you?', 'I was wondering how you have been.'],
    lively: ['Hey you! Still alive over there?', 'Long time no chat! What is new?'],
    cool: ['Been quiet. All good?', 'How are things?'],
    cute: ['Knock knock, anybody home?', 'I missed our chats a little!'],
  },
  zh: {
    gentle: ['好几天没聊了，最近还好吗？', '在想你这几天过得怎么样。'],
    lively: ['嘿！最近忙什么呢？', '好久没聊啦，有什么新鲜事？'],
    cool: ['最近挺安静，还好？', '近况如何？'],
    cute: ['咚咚咚，有人在家吗？', '有点想找你聊天啦！'],
  },
  ja: {
    gentle: ['数日ぶりだね。元気にしてる？'],
    lively: ['久しぶり！最近どう？'],
    cool: ['しばらくだね。変わりない？'],
    cute: ['トントン、いますか？'],
  },
  ko: {
    gentle: ['며칠 만이네. 잘 지내?'],
    lively: ['오랜만이야! 요즘 뭐 해?'],
    cool: ['조용하네. 별일 없지?'],
    cute: ['똑똑, 누구 있어요?'],
  },
};

/** What a message is about, for those who let the AI choose the purpose. */
export const MOODS: readonly (readonly [topic: PersonaTopic, words: RegExp])[] = [
  [
    'comfort',
    /\b(sad|tired|lonely|cry|awful|hurts?|sorry|stress\w*|sick)\b|难过|累|哭|孤单|烦|生病|つらい|悲しい|疲れ|힘들|슬프|피곤/i,
  ],
  [
    'motivate',
    /\b(can'?t|cannot|afraid|exam|deadline|give up|should i|lazy)\b|考试|加班|放弃|不敢|拖延|無理|試験|시험|포기/i,
  ],
  ['confession', /\b(love|miss you|feel for)\b|爱|想你|喜欢你|好き|사랑|보고 싶/i],
];
