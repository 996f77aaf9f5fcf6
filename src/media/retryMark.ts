/** Another address for the same file, past every cache that holds the failure. */
export const withRetryMark = (url: string, mark: number): string =>
  /^(blob|data):/i.test(url) ? url : `${url}${url.includes('?') ? '&' : '?'}_r=${mark}`;
