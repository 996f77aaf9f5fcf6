import { useMemo, useRef } from 'react';
import type { ImMessage } from '@/im/types';
import type { ChatKind } from '@/messages/chatKind';
import { groupImageMessages } from '@/messages/messageMedia';
import { bubbleKindOf, isHiddenInChat } from '@/messages/registry';
import type { RowKind } from './rowLayout';

/** What a row is to its neighbours. */
export function rowKindOf(message: ImMessage): RowKind {
  const kind = bubbleKindOf(message);
  if (kind === 'systemTip' || kind === 'localHint' || kind === 'none') return 'line';
  return kind === 'officialNotice' ? 'card' : 'bubble';
}

type ImageGroups = ReadonlyMap<string, ImMessage[]>;

const hasSameMembers = (a: readonly ImMessage[], b: readonly ImMessage[]) =>
  a.length === b.length && a.every((message, index) => message === b[index]);

/** A group whose pictures are the same stays the same list: its row need not be drawn again. */
function keepGroups(known: ImageGroups, groups: ImageGroups): ImageGroups {
  return new Map(
    [...groups].map(([key, members]) => {
      const before = known.get(key);
      return [key, before && hasSameMembers(before, members) ? before : members];
    }),
  );
}

/** What of the loaded messages a chat shows; pictures that were sent together share a row. */
export function useListedMessages(loaded: ImMessage[], kind: ChatKind) {
  const groups = useRef<ImageGroups>(new Map());
  return useMemo(() => {
    const items = loaded.filter((message) => bubbleKindOf(message) !== 'none' && !isHiddenInChat(message, kind));
    const folded = groupImageMessages(items);
    groups.current = keepGroups(groups.current, folded.groups);
    return { items, rows: folded.list, imageGroups: groups.current };
  }, [loaded, kind]);
}
