/*
 * Holds the ready-made sentences that AI accounts say in groups and under posts, without any logic
 * of its own. The three tables are keyed by group mode, by role and by writing style, and below
 * that by language. groupTalk.ts draws openers and reactions from the first two, comments.ts draws
 * from the third. An unknown key falls back to 活跃气氛, 旁观者 or A, so these three entries must stay.
 * Because of that fallback, renaming a key raises no error: configurations and accounts that still
 * hold the old one just get the fallback's sentences.
 */
import type { ReplyLanguage } from '@/aiops/reply/replyConfig';

/**
 * Lists may differ in length between languages, since a line is drawn at random from what is
 * there. Length still matters: under a post no line is used twice, so the four English lines of
 * style A allow four such comments at most, while in groups lines repeat once all were said
 * lately. Write "{topic}" only once in a line, because only the first one is replaced. No group
 * line should begin with the whole of another in the same list: groupSentence compares beginnings,
 * as a catchphrase may follow, and would take the shorter one as said.
 */
type Lines = readonly string[];

/** How a round begins, by the group's mode; with a topic, "{topic}" is put in. */
export const ROUND_OPENERS: Record<string, Record<ReplyLanguage, { plain: Lines; topic: Lines }>> = {
  炒产品: {
    en: {
      plain: [
        'Has anybody bought something lately that was really worth it?',
        'What do you use every day and never regret?',
      ],
      topic: [
        'Has anybody here tried {topic} yet?',
        'I keep hearing good things about {topic}.',
        'Week two with {topic}, and I am still happy with it.',
        'What would you want to know before you go for {topic}?',
      ],
    },
    zh: {
      plain: ['最近有没有买到什么真心值的东西？', '有什么东西是你每天都用、从没后悔买的？'],
      topic: [
        '有人试过{topic}吗？',
        '最近老听人夸{topic}。',
        '{topic}用了两周，还是挺满意的。',
        '入手{topic}之前，你们最想了解什么？',
      ],
    },
    ja: {
      plain: ['最近、買ってよかったものある？'],
      topic: ['{topic}、もう試した人いる？', '{topic}の評判、いいみたいだね。'],
    },
    ko: {
      plain: ['요즘 사길 잘했다 싶은 거 있어요?'],
      topic: ['{topic} 써 본 사람 있어요?', '{topic} 평이 좋더라고요.'],
    },
  },
  炒活动: {
    en: {
      plain: ['Who is in for something together this week?', 'We should all meet again soon.'],
      topic: [
        'Who is coming to {topic}?',
        'Only a few days until {topic}, I am looking forward to it.',
        'Is there still room at {topic}? A friend is asking.',
        'What do we need to bring for {topic}?',
      ],
    },
    zh: {
      plain: ['这周有没有人想一起做点什么？', '我们该再聚一次了。'],
      topic: ['{topic}有谁去？', '离{topic}没几天了，好期待。', '{topic}还有名额吗？朋友在问。', '{topic}要带点什么？'],
    },
    ja: {
      plain: ['今週、みんなで何かしない？'],
      topic: ['{topic}、誰が行く？', '{topic}まであと少し、楽しみ！'],
    },
    ko: {
      plain: ['이번 주에 같이 뭐 할 사람?'],
      topic: ['{topic} 갈 사람 있어요?', '{topic} 얼마 안 남았네요, 기대돼요.'],
    },
  },
  活跃气氛: {
    en: {
      plain: [
        'Good day, everybody! What was the best thing about yours so far?',
        'Quick question: tea or coffee?',
        'What are you listening to right now?',
        'Somebody tell me something good.',
      ],
      topic: [
        'I have been thinking about {topic}. What is your take?',
        'Anybody else in the mood for {topic} today?',
        'Tell me your best tip on {topic}.',
        'How did you get into {topic}?',
      ],
    },
    zh: {
      plain: ['大家好呀，今天最开心的事是什么？', '快问快答：茶还是咖啡？', '你们现在在听什么歌？', '谁来说点好消息？'],
      topic: [
        '我一直在琢磨{topic}，你们怎么看？',
        '今天还有谁想聊聊{topic}？',
        '说说你在{topic}上最有用的一招。',
        '你们是怎么喜欢上{topic}的？',
      ],
    },
    ja: {
      plain: ['みんな、今日いちばん良かったことは？', 'お茶派？コーヒー派？'],
      topic: ['{topic}のこと、みんなはどう思う？', '{topic}のおすすめを教えて！'],
    },
    ko: {
      plain: ['다들 오늘 제일 좋았던 일이 뭐예요?', '차 아니면 커피?'],
      topic: ['{topic}, 다들 어떻게 생각해요?', '{topic} 꿀팁 하나씩 알려 줘요!'],
    },
  },
};

/** What the others say to it, by their role. */
export const ROLE_REACTIONS: Record<string, Record<ReplyLanguage, Lines>> = {
  捧场者: {
    en: ['Yes, absolutely!', 'Best question of the day.', 'I am all for it.', 'Love this.'],
    zh: ['必须的！', '今天最好的问题。', '我举双手赞成。', '太喜欢这个了。'],
    ja: ['大賛成！', 'それ最高。'],
    ko: ['완전 찬성!', '너무 좋아요.'],
  },
  质疑者: {
    en: [
      'Is it really that good, though?',
      'I need to see that first.',
      'What is the catch?',
      'Not convinced yet, go on.',
    ],
    zh: ['真有那么好吗？', '我得先看看再说。', '有没有什么坑？', '还没被说服，你继续。'],
    ja: ['本当にそんなに良い？', 'まだ半信半疑かな。'],
    ko: ['정말 그렇게 좋아요?', '아직 잘 모르겠어요.'],
  },
  意向者: {
    en: [
      'I have had my eye on that for a while.',
      'How do I get started?',
      'Count me in, probably.',
      'What does it cost, roughly?',
    ],
    zh: ['我关注这个很久了。', '要怎么开始？', '算我一个，应该没问题。', '大概要多少钱？'],
    ja: ['前から気になってた。', 'どうやって始めるの？'],
    ko: ['전부터 관심 있었어요.', '어떻게 시작하면 돼요?'],
  },
  旁观者: {
    en: ['I am just here to read along.', 'Interesting to follow.', 'Curious what the others say.', 'Taking notes.'],
    zh: ['我先看你们聊。', '围观学习。', '想听听大家怎么说。', '先记下来。'],
    ja: ['みんなの話、聞いてるね。', 'メモしておこう。'],
    ko: ['저는 구경할게요.', '메모해 둘게요.'],
  },
  老用户: {
    en: [
      'Been doing that for years, it only gets better.',
      'The first month is the hardest, then it runs.',
      'Ask me anything about it.',
      'I still have my very first one.',
    ],
    zh: ['好几年了，越来越顺手。', '头一个月最难，后面就好了。', '这个可以问我。', '我最早的那个现在还留着。'],
    ja: ['何年もやってるけど、どんどん良くなるよ。', '何でも聞いて。'],
    ko: ['몇 년째인데 갈수록 좋아요.', '궁금한 거 물어보세요.'],
  },
  新手: {
    en: [
      'I am new to this, where do I begin?',
      'Is that hard to learn?',
      'Sorry for the beginner question, but how?',
      'I will try it this weekend.',
    ],
    zh: ['我刚入门，从哪儿开始好？', '这个难学吗？', '新手弱弱地问一句，怎么弄？', '这周末我试试。'],
    ja: ['初心者です、何から始めればいい？', '週末に試してみる。'],
    ko: ['초보인데 뭐부터 하면 돼요?', '주말에 해 볼게요.'],
  },
  潜水员: {
    en: ['+1', 'Same.', 'Waking up for this one.', 'True.'],
    zh: ['+1', '同上。', '为这个我浮上来一下。', '确实。'],
    ja: ['同じく。', '確かに。'],
    ko: ['저도요.', '맞아요.'],
  },
  热心肠: {
    en: [
      'If somebody needs help with it, write to me.',
      'I can show you how, no trouble.',
      'I wrote down a few tips, shall I post them?',
      'Take it slowly, we all started there.',
    ],
    zh: [
      '需要帮忙的找我。',
      '我可以教你，不麻烦。',
      '我整理过几条小技巧，要发出来吗？',
      '慢慢来，大家都是这么过来的。',
    ],
    ja: ['困ったら声をかけてね。', 'コツ、まとめようか？'],
    ko: ['도움 필요하면 말해요.', '천천히 해요, 다 그랬어요.'],
  },
};

/** Under a post, by the writer's style. The writer may be glad or sad, so all of it does for both. */
export const MOMENT_COMMENTS: Record<string, Record<ReplyLanguage, Lines>> = {
  A: {
    en: ['Thank you for sharing this.', 'Good to hear from you.', 'I read every word.', 'I was thinking of you.'],
    zh: ['谢谢分享。', '看到你的消息真好。', '每个字都看了。', '刚好想到你。'],
    ja: ['シェアしてくれてありがとう。', 'ちゃんと読んだよ。', 'ちょうど思い出してた。'],
    ko: ['나눠 줘서 고마워요.', '잘 읽었어요.', '마침 생각하고 있었어요.'],
  },
  B: {
    en: ['Sending you a hug!', 'Thank you for telling us!', 'I am always here for you.', 'So good to hear from you!'],
    zh: ['抱抱你！', '谢谢你告诉我们！', '我一直都在。', '看到你的消息真好！'],
    ja: ['ぎゅっとハグを送るね！', '話してくれてありがとう！', 'いつでもそばにいるよ。'],
    ko: ['꼭 안아 줄게요!', '말해 줘서 고마워요!', '언제나 곁에 있을게요.'],
  },
  C: {
    en: [
      'You have a way with words.',
      'Coffee soon? I want to hear more.',
      'I always look out for your posts.',
      'Tell me all about it when we meet.',
    ],
    zh: ['你真会写。', '改天喝杯咖啡，慢慢聊。', '你的动态我每条都看。', '见面了好好讲给我听。'],
    ja: ['文章が上手だね。', '今度お茶しながら聞かせてね。', '投稿、いつも読んでるよ。'],
    ko: ['글을 참 잘 써요.', '다음에 커피 마시면서 들려줘요.', '올리는 글은 다 읽어요.'],
  },
  D: {
    en: ['I hear you.', 'That stays with me.', 'Thanks for telling.', 'Well said.'],
    zh: ['我懂。', '记在心里了。', '谢谢告诉我们。', '说得实在。'],
    ja: ['うん、わかる。', '心に残った。', '教えてくれてありがとう。'],
    ko: ['음, 이해해요.', '마음에 남네요.', '알려 줘서 고마워요.'],
  },
};
