import { isPageExitError } from '@/api/toast';
import { DAY_MS } from '@/base/durations';
import { describeError, diagLog } from '@/diagnostics/diagLog';
import { useConnectionStore, whenSyncSettled } from '@/store/useConnectionStore';
import { createMediaMessages } from './mediaMessages';
import { sendHeldMedia } from './sendChatMessage';
import { findLocalMessage } from './sendPrepared';
import { builtOf, type HeldMedia, holdLeftMedia, leftMedia, type UnstoredMedia } from './unstoredMedia';

/** A photo is no less true after some hours, and there is no draft to which it could return. */
const SEND_WITHIN_MS = DAY_MS;

/** Sends what the core does not have of it: the end of the page may have come between two photos. */
async function sendMissing(left: UnstoredMedia, held: HeldMedia): Promise<void> {
  const { input, target } = left;
  const built = builtOf(left);
  const isDone = await Promise.all(
    built.map(async ({ clientMsgID, isDeleted }) =>
      Boolean(isDeleted || (await findLocalMessage(target.conversationID, clientMsgID))),
    ),
  );
  const isMissing = (_: unknown, index: number) => !isDone[index];
  if (built.length > 0 && !built.some(isMissing)) return held.release();

  const rest = input.kind === 'image' ? { ...input, files: input.files.filter(isMissing) } : input;
  const places = built.filter(isMissing);
  // Photos keep their place in the group that they were sent in.
  const messages = (await createMediaMessages(rest)).map((message, index) => ({
    ...message,
    ex: places[index]?.ex ?? message.ex,
  }));
  const made = messages.values();
  held.builtAs(
    built.length > 0 ? built.map((known, index) => (isDone[index] ? known : (made.next().value ?? known))) : messages,
  );
  await sendHeldMedia(target, messages, held).released;
}

async function sendAgain(left: UnstoredMedia): Promise<void> {
  const held = holdLeftMedia(left);
  try {
    if (Date.now() - left.sentAt > SEND_WITHIN_MS) await held.release();
    else await sendMissing(left, held);
  } catch (error) {
    diagLog(`messages: media left by an earlier page not sent ${describeError(error)}`, 'warn');
    if (!isPageExitError(error)) await held.release();
  }
}

async function sendAll(): Promise<void> {
  if (useConnectionStore.getState().state === 'sessionInvalid') return;
  for (const left of await leftMedia()) await sendAgain(left);
}

/** Sends the photos and files that the end of an earlier page has caught on their way to the IM core; one window does. */
export async function sendLeftMedia(): Promise<void> {
  try {
    // A window without a connection holds up no other.
    await whenSyncSettled();
    await (navigator.locks?.request('vrelmoot.leftmedia', sendAll) ?? sendAll());
  } catch (error) {
    diagLog(`messages: media left by earlier pages not read ${describeError(error)}`, 'warn');
  }
}
