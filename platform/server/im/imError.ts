/** A refusal with the code that the app words for its user. */
export class ImError extends Error {
  readonly errCode: number;

  constructor(errCode: number, message: string) {
    super(message);
    this.errCode = errCode;
  }
}
