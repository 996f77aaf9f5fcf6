type MediaErrorCode =
  | 'unsupportedType'
  | 'decodeFailed'
  | 'heicUnavailable'
  | 'encodeFailed'
  | 'tooLarge'
  | 'videoUnreadable'
  | 'videoTooLong'
  | 'timeout';

const ERROR_NAME = 'MediaProcessError';

/** A picture or video that cannot be taken into the app. */
export class MediaProcessError extends Error {
  override readonly name = ERROR_NAME;
  readonly code: MediaErrorCode;

  /** The detail is for logs only. */
  constructor(code: MediaErrorCode, detail?: string) {
    super(detail ? `${code}: ${detail}` : code);
    this.code = code;
  }
}

/** By name, so that an error from another copy of this module counts too. */
export const isMediaProcessError = (error: unknown): error is MediaProcessError =>
  error instanceof Error && error.name === ERROR_NAME;

/** Keys of the mobile texts. */
export const MEDIA_ERROR_KEYS = {
  unsupportedType: 'errCodeFileTypeNotAllowed',
  decodeFailed: 'mediaPick.error.decodeFailed',
  heicUnavailable: 'mediaPick.error.heicUnavailable',
  encodeFailed: 'mediaPick.error.encodeFailed',
  tooLarge: 'mediaPick.error.tooLarge',
  videoUnreadable: 'mediaPick.error.videoUnreadable',
  videoTooLong: 'mediaPick.error.videoTooLong',
  timeout: 'mediaPick.error.timeout',
} as const satisfies Record<MediaErrorCode, string>;

/** Nothing for any other failure. */
export function mediaErrorKey(
  error: unknown,
  unsupportedTypeKey: string = MEDIA_ERROR_KEYS.unsupportedType,
): string | undefined {
  if (!isMediaProcessError(error)) return undefined;
  return error.code === 'unsupportedType' ? unsupportedTypeKey : MEDIA_ERROR_KEYS[error.code];
}

/** Whether the same file may work at the next try. */
export const isRetryableMediaError = (code: MediaErrorCode): boolean =>
  code === 'decodeFailed' || code === 'encodeFailed' || code === 'timeout';
