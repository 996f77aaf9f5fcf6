import { CODE, CoreError } from './coreError';
import type { DatabaseChannel } from './environment';

const NO_RECORD = 10002;

/** Whether a database answer says that the file is damaged. */
export const isDamage = (errMsg: string): boolean => /malformed|not a database/.test(errMsg);

/** SQLite texts end at a NUL. */
const withoutNul = (_key: string, value: unknown) => (typeof value === 'string' ? value.replaceAll('\0', '') : value);

function toParameter(value: unknown): unknown {
  return typeof value === 'object' && value !== null ? JSON.stringify(value, withoutNul) : withoutNul('', value);
}

export interface LocalDatabase {
  /** Fails with 10001 when the method does. */
  run(method: string, ...params: unknown[]): Promise<void>;
  /** For methods that change the messages of a chat and fail while it has no table. */
  runOnMessages(method: string, conversationID: string, ...params: unknown[]): Promise<void>;
  number(method: string, ...params: unknown[]): Promise<number>;
  record<T>(method: string, ...params: unknown[]): Promise<T | null>;
  list<T>(method: string, ...params: unknown[]): Promise<T[]>;
}

/** The methods of the database worker, records and lists in their own form. `onDamage` is called with every failure of a damaged file. */
export function createLocalDatabase(channel: DatabaseChannel, onDamage = () => {}): LocalDatabase {
  async function call(method: string, params: unknown[]): Promise<unknown> {
    const answer = await channel.call(method, params.map(toParameter));
    if (answer.errCode === NO_RECORD) return null;
    if (isDamage(answer.errMsg)) onDamage();
    if (answer.errCode !== 0) throw new CoreError(CODE.Database, `${method}: ${answer.errMsg}`);
    return answer.data;
  }
  const parse = (data: unknown) => (typeof data === 'string' && data !== '' ? JSON.parse(data) : null);

  return {
    run: async (method, ...params) => {
      await call(method, params);
    },
    runOnMessages: async (method, conversationID, ...params) => {
      // Any of the methods that make the table does.
      await Promise.all([
        call('getConversationNormalMsgSeq', [conversationID]),
        call(method, [conversationID, ...params]),
      ]);
    },
    number: async (method, ...params) => Number(await call(method, params)),
    record: async (method, ...params) => {
      const found = parse(await call(method, params));
      return found && Object.keys(found).length > 0 ? found : null;
    },
    list: async (method, ...params) => parse(await call(method, params)) ?? [],
  };
}
