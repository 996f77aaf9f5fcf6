/** Ends a request with a code that the app puts into words; `data` holds the facts it needs for them. */
export class Refusal extends Error {
  constructor(
    readonly errCode: number,
    message: string,
    readonly data: object = {},
  ) {
    super(message);
  }
}

export const badRequest = (message: string) => new Refusal(1001, message);
export const notAllowed = (message: string) => new Refusal(1002, message);
