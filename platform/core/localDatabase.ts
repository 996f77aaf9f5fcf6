import type { DatabaseCall } from '@/localdb/methods';
import { CODE, CoreError } from './coreError';
import type { DatabaseChannel } from './environment';

const NO_RECORD = 10002;

/** Whether a database answer says that the file is damaged. */
export const isDamage = (errMsg: string): boolean => /malformed|not a database/.test(errMsg);

export const isFull = (errMsg: string): boolean => errMsg.includes('disk is full');

/** SQLite texts end at a NUL. */
const withoutNul = (_key: string, value: unknown) => (typeof value === 'string' ? value.replaceAll('\0', '') : value);

function toParameter(value: unknown): unknown {
  return typeof value === 'object' && value !== null ? JSON.stringify(value, withoutNul) : withoutNul('', value);
}

export const isStorageFull = (error: unknown): boolean => error instanceof CoreError && isFull(error.message);

export interface LocalDatabase {
  /** Fails with 10001 when the method does. */
  run(...call: DatabaseCall): Promise<void>;
  /** For methods that change the messages of a chat and fail while it has no table. */
  runOnMessages(...call: DatabaseCall): Promise<void>;
  number(...call: DatabaseCall): Promise<number>;
  record<T>(...call: DatabaseCall): Promise<T | null>;
  list<T>(...call: DatabaseCall): Promise<T[]>;
}

/** The methods of the database worker, records and lists in their own form. `onDamage` is called with every failure of a damaged file. */
export function createLocalDatabase(channel: DatabaseChannel, onDamage = () => {}): LocalDatabase {
  async function call(...[method, ...params]: DatabaseCall): Promise<unknown> {
    const answer = await channel.call(method, params.map(toParameter));
    if (answer.errCode === NO_RECORD) return null;
    if (isDamage(answer.errMsg)) onDamage();
    if (answer.errCode !== 0) throw new CoreError(CODE.Database, `${method}: ${answer.errMsg}`);
    return answer.data;
  }
  const parse = (data: unknown) => (typeof data === 'string' && data !== '' ? JSON.parse(data) : null);

  return {
    run: async (...asked) => {
      await call(...asked);
    },
    runOnMessages: async (...asked) => {
      // Any of the methods that make the table does.
      await Promise.all([call('getConversationNormalMsgSeq', String(asked[1])), call(...asked)]);
    },
    number: async (...asked) => Number(await call(...asked)),
    record: async (...asked) => {
      const found = parse(await call(...asked));
      return found && Object.keys(found).length > 0 ? found : null;
    },
    list: async (...asked) => parse(await call(...asked)) ?? [],
  };
}
