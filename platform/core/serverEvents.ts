/*
 * Takes the server's frames in order and hands each to the part registered for its kind.
 * Consecutive messages are gathered and handed to incoming as one batch, while the other kinds go
 * through a handler table one at a time. A frame's number reaches noteStored after its handler has
 * resolved, so a failure leaves that number unreported.
 */
import type { EventFrame } from '@platform/wire';
import type { Conversations } from './conversations';
import type { CoreEnvironment } from './environment';
import type { createFriends } from './friends';
import type { createGroups } from './groups';
import type { Incoming } from './incoming';
import type { Members } from './members';

type MessageFrame = Extract<EventFrame, { k: 'message' }>;
type Handlers = { [F in EventFrame as F['k']]: (data: F['d'], ver?: number) => Promise<void> };

interface ServerEventParts {
  emit: CoreEnvironment['emit'];
  conversations: Conversations;
  incoming: Incoming;
  friends: ReturnType<typeof createFriends>;
  groups: ReturnType<typeof createGroups>;
  members: Members;
  selfUpdated: Handlers['OnSelfInfoUpdated'];
  /** everything up to this number is stored */
  noteStored(ver: number | undefined): void;
}

/** Stores what the server tells and raises it to the app, one event after another. */
export function createServerEvents(parts: ServerEventParts) {
  const { emit, conversations, incoming, friends, groups, members, selfUpdated, noteStored } = parts;
  const passOn = (event: string) => async (data: unknown) => emit(event, data);

  const handlers: Omit<Handlers, 'message'> = {
    ...friends.events,
    ...groups.events,
    ...members.events,
    async conversation(state) {
      await incoming.conversationStates([state]);
      conversations.announceUnread();
    },
    change: (change) => incoming.change(change),
    read: incoming.peerRead,
    OnSelfInfoUpdated: selfUpdated,
    OnUserStatusChanged: passOn('OnUserStatusChanged'),
    OnConversationUserInputStatusChanged: passOn('OnConversationUserInputStatusChanged'),
    OnRecvCustomBusinessMessage: passOn('OnRecvCustomBusinessMessage'),
  };

  async function handleOne(frame: Exclude<EventFrame, MessageFrame>) {
    // The frame's type ties the data to the name, and so does the table's.
    const handle = handlers[frame.k] as ((data: unknown, ver?: number) => Promise<void>) | undefined;
    // A kind without an entry is passed over without an error, and the caller still notes its
    // number.
    await handle?.(frame.d, frame.ver);
  }

  return async (frames: EventFrame[]) => {
    const burst: MessageFrame[] = [];
    async function receiveBurst() {
      const received = burst.splice(0);
      if (received.length === 0) return;
      await incoming.receive(received.map(({ d }) => d));
      // Runs after receive has resolved; the last message's number then stands for the whole
      // burst.
      noteStored(received.at(-1)?.ver);
    }
    for (const frame of frames) {
      if (frame.k === 'message') {
        burst.push(frame);
        continue;
      }
      // Messages that came before this frame go first. With message 7, message 8, change 9, noting
      // 9 before the burst was received would count 7 and 8 as stored too early.
      await receiveBurst();
      await handleOne(frame);
      noteStored(frame.ver);
    }
    await receiveBurst();
  };
}
