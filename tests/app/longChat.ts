import type { ImPort } from '@platform/server/ports';
import type { PictureElem } from '@/im/types';

const SENTENCES = [
  'Yes',
  'The path past the chapel is open again since Friday.',
  'I will bring the small stove, two pots and enough tea for everybody. Who has the map, and who takes the early train?',
  'See you there',
  'Do you still have the key to the shed? I left the ladder inside, and the neighbours would like to borrow it on Thursday after work.',
  'Not today',
];
const PICTURE_EVERY = 12;
const MINUTE_MS = 60_000;

export interface LongChat {
  people: readonly [string, string];
  count: number;
  /** how many of the last ones stay unread for the second person */
  unread?: number;
}

/** A picture of the demo data, to be shown again and again. */
function demoPicture(im: ImPort, userID: string, conversationID: string): PictureElem {
  const { messages } = im.request(userID, 'history', { conversationID, count: 200, before: 1_000_000 });
  const picture = messages.find(({ contentType }) => contentType === 102)?.pictureElem;
  if (!picture) throw new Error('the demo chat holds no picture');
  return picture;
}

/** Writes years of conversation between two people of the demo data; text `n` ends with "#n". */
export function writeLongChat(im: ImPort, { people, count, unread = 0 }: LongChat): string {
  const conversationID = `si_${people.toSorted().join('_')}`;
  const picture = demoPicture(im, people[0], conversationID);
  const start = Date.now() - count * 3 * MINUTE_MS;
  for (let n = 1; n <= count; n += 1) {
    const fromFirst = n % 5 < 3 || n > count - unread;
    const [sendID, recvID] = fromFirst ? people : people.toReversed();
    const message = { sendID: sendID ?? '', recvID, at: start + n * 3 * MINUTE_MS, quiet: n <= count - unread };
    if (n % PICTURE_EVERY === 0) im.post({ ...message, contentType: 102, content: picture });
    else im.post({ ...message, contentType: 101, content: { content: `${SENTENCES[n % SENTENCES.length]} #${n}` } });
  }
  return conversationID;
}
