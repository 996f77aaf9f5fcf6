/** A core for tests, which knows one conversation. */
import type { HistoryQuery } from '@/im/sdkOperations';
import type { ImMessage } from '@/im/types';

export const storedMessage = (seq: number, fields: Partial<ImMessage> = {}) =>
  ({ clientMsgID: `m${seq}`, seq, sendTime: seq, status: 2, contentType: 101, sendID: '2', ...fields }) as ImMessage;
export const storedRange = (from: number, to: number) =>
  Array.from({ length: to - from + 1 }, (_, index) => storedMessage(from + index));

const FRESH = {
  history: [] as ImMessage[],
  /** the first message that was not cleared */
  minSeq: 1,
  isOnline: true,
  /** the sizes of the pages that were asked for */
  asked: [] as number[],
  /** What happens before a page is read, and while it is on its way back. */
  beforeReading: (): void | Promise<void> => {},
  beforeAnswer: (): void | Promise<void> => {},
};
export const core = { ...FRESH };
export const resetCore = (history: ImMessage[]): void => void Object.assign(core, FRESH, { history, asked: [] });

/** What is asked for until then is only read when the given function is called. */
export function holdReads(): () => void {
  let release = () => {};
  const isReleased = new Promise<void>((resolve) => {
    release = resolve;
  });
  core.beforeReading = () => isReleased;
  return () => {
    core.beforeReading = () => {};
    release();
  };
}

const read = (isReverse: boolean) => async (query: HistoryQuery) => {
  const { startClientMsgID, count } = query;
  core.asked.push(count);
  await core.beforeReading();
  if (!core.isOnline) throw { errCode: 90004 };
  const start = core.history.findIndex(({ clientMsgID }) => clientMsgID === startClientMsgID);
  if (startClientMsgID && start < 0) throw { errCode: 1004 };
  const rest = isReverse ? core.history.slice(start + 1) : core.history.slice(0, startClientMsgID ? start : undefined);
  await core.beforeAnswer();
  return { data: { messageList: isReverse ? rest.slice(0, count) : rest.slice(-count), isEnd: rest.length <= count } };
};

export const IMSDK = {
  getAdvancedHistoryMessageList: read(false),
  getAdvancedHistoryMessageListReverse: read(true),
  findMessageList: async ([asked]: { clientMsgIDList: string[] }[]) => {
    const messageList = core.history.filter(({ clientMsgID }) => asked?.clientMsgIDList.includes(clientMsgID));
    return { data: { findResultItems: [{ messageList }] } };
  },
  getMultipleConversation: async () => ({ data: [{ minSeq: core.minSeq }] }),
};
