import type { ImMessage } from '@/im/types';
import { collectedOriginalOf } from './customPayload';
import { bubbleKindOf } from './registry';

/** What the copy in the saved chat has of its own: its place there and how it was sent. */
const OWN_FIELDS_OF_COPY = [
  'clientMsgID',
  'serverMsgID',
  'recvID',
  'groupID',
  'sessionType',
  'createTime',
  'seq',
  'status',
  'isRead',
  'attachedInfoElem',
  'localEx',
] as const satisfies (keyof ImMessage)[];

/** The saved message itself, in the place of its wrapper; nothing where a card has to do. */
export function expandCollected(wrapper: ImMessage): ImMessage | undefined {
  const original = collectedOriginalOf(wrapper);
  if (typeof original?.contentType !== 'number' || bubbleKindOf(original) === 'collected') return undefined;
  const own = OWN_FIELDS_OF_COPY.filter((field) => wrapper[field] !== undefined).map((field) => [
    field,
    wrapper[field],
  ]);
  return { ...original, ...Object.fromEntries(own) };
}
