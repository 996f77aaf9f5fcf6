/*
 * Scripts the one-to-one chats and notices of a demo platform, and supplies the small builders
 * that turn words or custom fields into message bodies. Pictures, voice, video and the PDF come
 * from an async step that has to finish first; the play functions then run synchronously against a
 * stage. The first argument of its calls is a distance into the past in minutes, so larger numbers
 * are older. Messages returned by the stage are kept where a later step needs them, to quote,
 * merge, forward, edit or mark as read, which fixes the order of those statements.
 */
import { REGION } from '@platform/server/account/devices';
import { sendNotice } from '@platform/server/account/notices';
import { customMessage } from '@platform/server/customMessage';
import { enableInviteLink } from '@platform/server/groups/groupExtras';
import type { Platform } from '@platform/server/platform';
import { requireSticker, stickerItem } from '@platform/server/stickers/stickers';
import { sendPacket } from '@platform/server/wallet/packets';
import { transfer } from '@platform/server/wallet/transfers';
import type { ImMessage } from '@/im/types';
import type { Media } from './demoMedia';
import { alice, ben, chen, ines, linYue, olive, oskar } from './demoPeople';
import { DEMO_PACKET_LIFE_MS, demoAmount } from './demoWallet';
import type { Said, Stage } from './stage';

/**
 * Times here are counted in minutes, so an hour is 60 and a day 1440; fractions are allowed and
 * give seconds.
 */
const HOUR = 60;
const DAY = 24 * HOUR;

export const text = (content: string): Said => ({ contentType: 101, textElem: { content } });

/**
 * The whole quoted message is embedded, not just its id, so it must already have been said and its
 * return value kept.
 */
export const quote = (words: string, quoteMessage: ImMessage): Said => ({
  contentType: 114,
  quoteElem: { text: words, quoteMessage },
});

/**
 * The fields are spread after `customType`, so a field of that same name would replace it. The
 * `content` that `customMessage` returns is passed on under the name `customElem`, beside its
 * `contentType`.
 */
export function custom(customType: number | string, fields: object, description: string): Said {
  const { contentType, content: customElem } = customMessage({ customType, ...fields }, description);
  return { contentType, customElem };
}

/**
 * The five jobs run side by side and come back in the order of the array, so the names on the left
 * must keep step with the calls. One failure rejects the whole preparation. `walk` is a list of
 * four messages; the others are single ones.
 */
export async function prepareBenMedia(media: Media) {
  const [table, walk, voice, video, pdf] = await Promise.all([
    media.pictureMessage(
      ben,
      { light: 'autumn', place: 31, width: 1080, height: 810 },
      { caption: 'The view from the barn where it stood' },
    ),
    media.pictureGroup(ben, [
      { light: 'dawn', place: 32, width: 1080, height: 720 },
      { light: 'forest', place: 33, width: 720, height: 1080 },
      { light: 'sea', place: 34, width: 1080, height: 1080 },
      { light: 'dusk', place: 35, width: 1080, height: 720 },
    ]),
    media.voiceMessage(alice),
    media.videoMessage(ben),
    media.pdfMessage(ben, 'Ridge loop, 11 km.pdf', 'Ridge loop, 11 km', [
      'Start: car park below the chapel',
      '2.5 km: spring on the left, good water',
      '6 km: hut, soup until three',
      '11 km: back at the chapel',
    ]),
  ]);
  return { table, walk, voice, video, pdf };
}

/** The chat that shows every kind of message once. */
export function playBenChat(platform: Platform, stage: Stage, media: Awaited<ReturnType<typeof prepareBenMedia>>) {
  const { im } = platform;
  const sticker = (id: string) => stickerItem(requireSticker(platform.db, id));
  const toBen = { recvID: ben };
  const toAlice = { recvID: alice };
  const { say, post } = stage;

  // `ago` is the anchor of each scene and is set anew for the next one. Subtracting moves towards
  // the present: here 4320 is three days ago, and `ago - 20` is 4300, twenty minutes after the
  // first line.
  let ago = 3 * DAY;
  say(ago, ben, toAlice, text('We found the table. Oak, a little scratched, 80 euros 🎉'));
  // Kept because Alice's reply two lines further on quotes this very message.
  const table = say(ago - 1, ben, toAlice, media.table);
  say(ago - 3, alice, toBen, text('Take it'));
  say(ago - 4, alice, toBen, quote('Perfect next to the window. I can help carry it on Thursday after six', table));
  post(ago - 20, ben, toAlice, 205, { data: { callId: 'demo-1', mediaType: 'audio', status: 'ended', duration: 754 } });
  const half = { toUserID: alice, amountCents: demoAmount(platform, 4000), remark: 'Half of the table' };
  // The transfer is a wallet operation, not a message body, so it goes through `stage.at`, which
  // runs the callback for the given minute.
  stage.at(ago - 30, () => transfer(platform, ben, half));

  ago = 2 * DAY;
  // Each picture follows the last by a sixtieth of a minute, one second, so the four keep their
  // order and still end well before the reply at `ago - 2`.
  for (const [index, picture] of media.walk.entries()) say(ago - index / 60, ben, toAlice, picture);
  say(ago - 2, alice, toBen, text('Oh, that light! Where is the third one?'));
  // The place travels as a JSON string inside `description`, so name and coordinates have to be
  // serialised here.
  say(ago - 4, ben, toAlice, {
    contentType: 109,
    locationElem: {
      description: JSON.stringify({ name: 'Heron Point, north shore', latitude: 54.6, longitude: -3.1 }),
    },
  });
  say(ago - 5, ben, toAlice, media.pdf);
  say(ago - 6, ben, toAlice, text('Or read it here: https://example.org/ridge-loop'));
  say(ago - 12, alice, toBen, media.voice);
  say(ago - 15, ben, toAlice, media.video);
  say(ago - 16, ben, toAlice, {
    contentType: 108,
    cardElem: { userID: oskar, nickname: 'Oskar Lind', faceURL: '', ex: '' },
  });
  say(ago - 17, ben, toAlice, text('Oskar knows the way, ask him'));

  ago = DAY;
  // These two lines belong to the chat between Ben and Ines. They are really said there first,
  // because the merged message below carries the returned messages themselves. Its `abstractList`
  // repeats the same words by hand, so a change to one text has to be made in both places.
  const one = say(ago, ben, { recvID: ines }, text('Is there still room in the choir?'));
  const two = say(ago - 2, ines, { recvID: ben }, text('Always. Mondays at seven, bring a friend'));
  say(ago - 10, ben, toAlice, {
    contentType: 107,
    mergeElem: {
      title: 'Chat history',
      abstractList: [
        'Ben Castor: Is there still room in the choir?',
        'Ines Duarte: Always. Mondays at seven, bring a friend',
      ],
      multiMessage: [one, two],
    },
  });
  // `stage.at` hands back what its callback returns, which is how the new group's id and name
  // reach the invite link and the card. The group is made at `ago - 11` and the card sent at `ago
  // - 12`, one minute later.
  const choir = stage.at(ago - 11, () =>
    im.request(ines, 'createGroup', { groupInfo: { groupName: 'Monday choir', groupType: 2 }, memberUserIDs: [ben] }),
  );
  const { linkToken: token } = enableInviteLink(platform.db, choir.groupID);
  const invitation = { data: { token, groupName: choir.groupName, faceURL: '' } };
  say(ago - 12, ben, toAlice, custom('group_invite_card', invitation, '[Group invitation]'));
  say(ago - 14, alice, toBen, text('Only if nobody has to hear me. Shall we roll for who sings first?'));
  // Unlike `say`, `post` takes the message type and its data as separate arguments. The values are
  // fixed, so the rolls come out the same on every run.
  post(ago - 15, alice, toBen, 901, { data: { value: 2 } });
  post(ago - 16, ben, toAlice, 901, { data: { value: 5 } });
  post(ago - 17, alice, toBen, 903, { data: { value: 0 } });
  post(ago - 18, ben, toAlice, 903, { data: { value: 1 } });
  // The same sticker helper feeds two message forms: here the item goes in as an object under
  // `data`, while the next message needs it as a JSON string in `faceElem`.
  say(ago - 19, ben, toAlice, custom(902, { data: sticker('sparrow-happy') }, '[sticker]'));
  say(ago - 25, alice, toBen, { contentType: 115, faceElem: { data: JSON.stringify(sticker('sparrow-asleep')) } });

  ago = 5 * HOUR;
  post(ago, ben, toAlice, 205, { data: { callId: 'demo-2', mediaType: 'video', status: 'missed', duration: 0 } });
  const totalCents = demoAmount(platform, 888);
  // `as const` keeps `type` as the literal 'equal' instead of widening it to string.
  const packet = { toUserID: alice, type: 'equal', totalCents, count: 1, blessing: 'For the soup' } as const;
  stage.at(ago - 3, () => sendPacket(platform, ben, packet, DEMO_PACKET_LIFE_MS));
  // Both people have read up to this message. Ben's two lines at 34 and 33 minutes ago are said
  // after the marks are set, so they lie beyond what Alice has read.
  const last = say(ago - 40, alice, toBen, text('Sorry, I was in the garden. Thank you! 🍲'));
  stage.read(ben, last);
  stage.read(alice, last);
  say(34, ben, toAlice, text('Do you still have the key to the shed?'));
  say(33, ben, toAlice, text('The green one'));
}

/** Short ones: pinned, muted, edited, saved. */
export function playOtherChats(platform: Platform, stage: Stage) {
  const { im } = platform;
  const { say } = stage;

  // The money goes out 27 hours ago, an hour before Chen's first line in this chat.
  const ticket = { toUserID: chen, amountCents: demoAmount(platform, 1250), remark: '火车票' };
  stage.at(27 * HOUR, () => transfer(platform, alice, ticket));

  say(26 * HOUR, chen, { recvID: alice }, text('周日的天气看起来不错，去爬山吗？'));
  say(25 * HOUR, alice, { recvID: chen }, text('好啊！几点出发？'));
  // Used three times: to mark the chat as read, to find the conversation that gets pinned, and as
  // one of the messages Alice saves further down.
  const plan = say(25 * HOUR - 4, chen, { recvID: alice }, text('七点半，老地方见。我带茶 🍵'));
  stage.read(alice, plan);
  im.request(alice, 'setConversation', { conversationID: plan.conversationID ?? '', isPinned: true });
  const photo = say(30 * HOUR, linYue, { recvID: alice }, text('书我看完了，下次带给你'));
  stage.read(alice, photo);

  // The edit five minutes later finds this message by its conversation id and `seq`, both taken
  // from the returned value.
  const first = say(
    4 * DAY,
    olive,
    { recvID: alice },
    text('Welcome aboard! Write to me when something does not work.'),
  );
  stage.at(4 * DAY - 5, () =>
    im.edit(first.conversationID ?? '', first.seq, 'Welcome aboard! Write to me if anything is unclear.'),
  );
  const thanks = say(4 * DAY - 30, alice, { recvID: olive }, text('Thank you, all fine so far'));
  stage.read(olive, thanks);
  stage.read(alice, thanks);

  const news = say(7 * HOUR, oskar, { recvID: alice }, text('New photos from the north shore are up'));
  im.request(alice, 'setConversation', { conversationID: news.conversationID ?? '', recvMsgOpt: 2 });

  // Alice is sender and receiver at once; that is how messages saved for herself are stored.
  const saved = { recvID: alice };
  say(6 * DAY, alice, saved, text('Paint for the fence: 2 litres, RAL 6021'));
  // Both originals must have been said by now, since the saved copy embeds them. They are saved at
  // 1200 and 1199 minutes ago, in list order.
  for (const [index, originalMsg] of [plan, thanks].entries()) {
    say(20 * HOUR - index, alice, saved, custom(300, { originalMsg }, '[Saved message]'));
  }
}

/** One notice of each look: a code that has run out, a step to take, a plain announcement. */
export function playNotices(platform: Platform, stage: Stage) {
  // Minutes become milliseconds here: 5 * 1440 * 60,000 is 432,000,000. The expiry is 600,000 ms,
  // ten minutes, after the request, so the code ran out days before anyone sees the notice.
  const requestedAt = Date.now() - 5 * DAY * 60_000;
  const params = {
    code: '402713',
    deviceName: 'Firefox, Linux',
    region: REGION,
    requestedAt,
    expiresAt: requestedAt + 600_000,
  };
  stage.at(5 * DAY, () => sendNotice(platform, alice, { i18nKey: 'device_verify_code', params }));
  stage.at(5 * DAY - 2, () => sendNotice(platform, alice, { i18nKey: 'login_new_device' }));
  const approved = { i18nKey: 'verification.notify.approved', link: 'vrel://settings/verification' };
  stage.at(4 * DAY, () => sendNotice(platform, chen, approved));
  // This notice carries its own wording per language, where the ones above name an `i18nKey`.
  // `defaultLocale` has to be one of the keys given here.
  const locales = {
    en: {
      title: 'This is a trial platform',
      content: 'Everybody in your list was made up, and so were their messages.',
    },
    'zh-CN': { title: '这是试用平台', content: '联系人和他们的消息都是虚构的。' },
  };
  for (const reader of [alice, ben, chen]) {
    stage.at(DAY, () => sendNotice(platform, reader, { locales, defaultLocale: 'en' }));
  }
}
