/*
 * Plays the life of one hiking group: its creation, a long talk, packets of money, a request to
 * join, a pinned picture and a few recent messages. Pictures and voice are prepared beforehand and
 * handed in. Times are minutes before now, and the calls are not written strictly in order of
 * time, so read the number and not the position. The group id returned by the creation step is
 * what the later steps hang on.
 */
import { addPin, EVERYBODY } from '@platform/server/chats/pins';
import type { Platform } from '@platform/server/platform';
import { expiredPackets, grabPacket, sendPacket } from '@platform/server/wallet/packets';
import { groupConversationID } from '@/im/conversationIds';
import { JOIN_SOURCE } from '@/im/types';
import { custom, quote, text } from './demoChats';
import type { Media } from './demoMedia';
import { alice, ben, chen, dana, ines, linYue, olive, oskar } from './demoPeople';
import { DEMO_PACKET_LIFE_MS, demoAmount } from './demoWallet';
import type { Stage } from './stage';

const HOUR = 60;
const DAY = 24 * HOUR;

/** Enough to scroll through. */
const TALK: [from: string, words: string][] = [
  [alice, 'Hello everybody! Here we plan our Sundays from now on'],
  [ben, 'Finally, my inbox thanks you'],
  [ines, 'Hi all 👋'],
  [chen, '大家好！'],
  [oskar, 'Good evening. I can bring maps, the paper kind'],
  [alice, 'Paper maps never run out of battery'],
  [linYue, 'Mine got eaten by a goat once'],
  [ines, '😂'],
  [ben, 'Where to first?'],
  [oskar, 'The ridge loop. 11 km, 420 metres up, a hut half way'],
  [chen, 'Does the hut have soup?'],
  [oskar, 'It is known for its soup'],
  [chen, 'Then I am in'],
  [linYue, 'Me too'],
  [ines, 'How early is early?'],
  [alice, 'Half past seven at the chapel?'],
  [ines, 'That is night'],
  [ben, 'There will be coffee'],
  [ines, 'All right, that is morning'],
  [alice, 'Who drives?'],
  [ben, 'I have four seats'],
  [oskar, 'I come by train, the 7:12'],
  [chen, 'Same train, see you in the last carriage'],
  [linYue, 'I could use a seat, Ben'],
  [ben, 'Yours'],
  [alice, 'And mine is the one in front, I get sick otherwise'],
  [ben, 'We know'],
  [ines, 'We all know'],
  [alice, 'Thank you for your support'],
  [oskar, 'Forecast: dry until two, wind from the west'],
  [linYue, 'I read that as: bring a hat'],
  [chen, '🧢'],
  [ben, 'Back home. My legs have sent a complaint'],
  [ines, 'Mine have stopped talking to me'],
  [alice, 'That was lovely. Same again in two weeks?'],
  [oskar, 'Yes. North shore next, flat and windy'],
  [linYue, 'Flat sounds wonderful'],
  [chen, '下次我带相机'],
  [ben, 'And I bring the good thermos'],
  [ines, 'You have been hiding a good thermos?'],
  [ben, 'It was in the shed'],
  [alice, 'Everything is in that shed'],
  [oskar, 'Has anybody seen my left glove? Grey, wool'],
  [linYue, 'It is on my hook, I wondered whose it was'],
  [oskar, 'You saved my winter'],
  [chen, 'One glove is better than none'],
  [ines, 'Put that on a flag'],
  [alice, 'We do need a flag'],
  [ben, 'No we do not'],
  [ines, 'We absolutely do'],
  [linYue, 'I can sew'],
  [ben, 'Outvoted again'],
  [oskar, 'Trains on Sunday: 7:12 and 8:12, the later one is slower'],
  [chen, 'The early one then'],
  [alice, 'Meet at the chapel as always'],
  [ines, 'With coffee'],
  [ben, 'With coffee'],
];

/**
 * The awaits inside the object run one after another, in the order of the properties.
 */
export const prepareGroupMedia = async (media: Media) => ({
  face: await media.avatar(alice, 'dawn', 51),
  ridge: await media.pictureMessage(oskar, { light: 'dawn', place: 52, width: 1080, height: 720 }),
  voice: await media.voiceMessage(ines),
});

/** One packet that everybody was quick enough for, and one that was not wanted in full. */
function playPackets(platform: Platform, { at }: Stage, groupID: string) {
  // Passes the packet id out through `at`, so that the grabs below can name the packet they take
  // from.
  const send = (minutesAgo: number, senderID: string, cents: number, count: number, blessing: string) =>
    at(minutesAgo, () => {
      const totalCents = demoAmount(platform, cents);
      const packet = { groupID, type: 'lucky', totalCents, count, blessing } as const;
      return sendPacket(platform, senderID, packet, DEMO_PACKET_LIFE_MS).packetID;
    });
  const coffee = send(26 * HOUR, alice, 1500, 4, 'Coffee for the early ones');
  const thermos = send(20 * HOUR, ben, 1888, 4, 'Found the good thermos');
  // Four people for four shares, at 1199, 1198, 1197 and 1196 minutes ago, which leaves nothing in
  // this packet. Ben, who sent it, is not among them.
  for (const [index, userID] of [ines, alice, oskar, linYue].entries()) {
    at(20 * HOUR - 1 - index, () => grabPacket(platform, userID, thermos));
  }
  // Only Chen takes a share of the coffee packet, 1530 minutes ago and half an hour after it was
  // sent; three of its four shares are left over. This call is written after the grabs above
  // although its time is earlier.
  at(26 * HOUR - 30, () => grabPacket(platform, chen, coffee));
  // `expiredPackets` yields functions, and money goes back only when each one is called. This
  // happens at 90 minutes ago, before the soup packet of 47 minutes ago is sent.
  at(90, () => {
    for (const refund of expiredPackets(platform)) refund();
  });
}

export function playGroup(platform: Platform, stage: Stage, media: Awaited<ReturnType<typeof prepareGroupMedia>>) {
  const { db, im } = platform;
  const { say, at } = stage;
  // linYue is left out on purpose of the first members, because Ben brings her in a minute later.
  const memberUserIDs = [ben, chen, ines, oskar];
  const groupInfo = { groupName: 'Sunday Hikers', faceURL: media.face, groupType: 2 };
  const { groupID } = at(7 * DAY, () => im.request(alice, 'createGroup', { groupInfo, memberUserIDs }));
  const group = { groupID };
  // At 10,079 minutes ago, nine minutes before the talk starts at 10,070, so linYue is invited
  // before her first line comes up. Ben's role is set before he sends the invitation.
  at(7 * DAY - 1, () => {
    im.setRole(groupID, ben, 60);
    im.request(ben, 'inviteUserToGroup', { groupID, reason: '', userIDList: [linYue] });
  });
  for (const [index, [from, words]] of TALK.entries()) {
    say(7 * DAY - 10 - index * (index % 16 === 0 ? 95 : 90), from, group, text(words));
  }

  const notification = 'Sundays, 7:30 at the chapel. Bring water, a hat and something warm.';
  // The notice is set first and `needVerification` an hour later. Both are in place before Dana
  // asks to join at six hours ago, and her request gets no answer in this function.
  at(30 * HOUR, () => im.request(alice, 'setGroupInfo', { groupID, notification }));
  at(29 * HOUR, () => im.request(alice, 'setGroupInfo', { groupID, needVerification: 1 }));
  playPackets(platform, stage, groupID);
  at(6 * HOUR, () =>
    im.request(dana, 'joinGroup', { groupID, reqMsg: 'Oskar told me about you', joinSource: JOIN_SOURCE.search }),
  );

  // Kept for two uses: Alice's question quotes it, and Ben pins it.
  const ridge = say(4 * HOUR, oskar, group, media.ridge);
  const question = say(4 * HOUR - 3, alice, group, quote('Is the path past the chapel open?', ridge));
  say(4 * HOUR - 6, oskar, group, text('Open since Friday'));
  const conversationID = groupConversationID(groupID);
  // The pin is written straight to the database; the line in the chat that tells of it is posted
  // separately just below, with Ben's name written out in its text.
  addPin(db, conversationID, EVERYBODY, ridge, ben);
  const pinned = { conversationID, senderName: 'Ben Castor', text: 'Ben Castor pinned a message' };
  stage.post(4 * HOUR - 8, ben, group, 'pin_tip', pinned);
  // Two messages follow the question, Oskar's answer and the pin tip, so `question.seq + 2` marks
  // everything up to the tip as read. Adding or removing a message in between means changing that
  // number. The messages from 50 minutes ago onwards lie beyond the mark.
  for (const member of [alice, ben, chen]) stage.read(member, { ...question, seq: question.seq + 2 });

  say(50, ines, group, media.voice);
  say(48, linYue, group, text('Soup at the hut is on me'));
  const card = { data: { userID: olive, nickname: 'Olive Hart', faceURL: '' } };
  // Half a minute, 47.5, puts the card between the soup line at 48 and the packet at 47.
  say(47.5, ines, group, custom('personal_card', card, '[Contact card]'));
  // Nobody in this function grabs from it, so all eight shares are left for whoever tries the
  // demo. `as const` keeps `type` a literal.
  const soup = { type: 'lucky', totalCents: demoAmount(platform, 4800), count: 8, blessing: 'Soup for eight' } as const;
  at(47, () => sendPacket(platform, linYue, { groupID, ...soup }, DEMO_PACKET_LIFE_MS));
  // The mention is given twice, as readable text and as user ids; the `@` name in the text should
  // match `groupNickname`.
  say(45, ben, group, {
    contentType: 106,
    atTextElem: {
      text: '@Alice Moor can you bring the small stove?',
      atUserList: [alice],
      atUsersInfo: [{ atUserID: alice, groupNickname: 'Alice Moor' }],
      isAtSelf: false,
    },
  });
}
