/** The codes that the core itself answers with; the rest come from the server. */
export const CODE = {
  BadArgument: 1001,
  NotFound: 1004,
  TokenInvalid: 1503,
  KickedOut: 1506,
  TokenExpired: 1501,
  UploadExpired: 1701,
  Internal: 10000,
  Database: 10001,
  NotLoggedIn: 10101,
  AlreadyLoggedIn: 10102,
  TooLarge: 1409,
  AlreadySending: 10204,
  NoConnection: 90004,
} as const;

export class CoreError extends Error {
  readonly errCode: number;

  constructor(errCode: number, message: string) {
    super(message);
    this.name = 'CoreError';
    this.errCode = errCode;
  }
}

export const noConnection = () => new CoreError(CODE.NoConnection, 'no connection');

export const isNoConnection = (error: unknown) => error instanceof CoreError && error.errCode === CODE.NoConnection;

/** What the app is told of a failure: a plain record, no error object. */
export function failureOf(error: unknown): { errCode: number; errMsg: string } {
  if (error instanceof CoreError) return { errCode: error.errCode, errMsg: error.message };
  return { errCode: CODE.Internal, errMsg: error instanceof Error ? error.message : '' };
}
