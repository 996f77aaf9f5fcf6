import { readErrCode } from '@/api/errorText';
import { withRetry } from '@/api/withRetry';
import { WALLET_ERR } from './walletErrors';

/**
 * Some payments within a second, or a list that was scrolled far, are more questions than the server takes in that time.
 * Nobody asks again for what is no longer wanted.
 */
export const askPatiently = <Answer>(ask: () => Promise<Answer>, isWanted: () => boolean): Promise<Answer> =>
  withRetry(
    () => {
      if (!isWanted()) throw new Error('no longer wanted');
      return ask();
    },
    { isRetryable: (error) => readErrCode(error) === WALLET_ERR.tooFrequent },
  );
