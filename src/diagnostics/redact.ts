const JWT = /eyJ[A-Za-z0-9_-]{15,}\.[A-Za-z0-9_-]{5,}\.?[A-Za-z0-9_-]*/g;

/** The order counts: a header is masked as a whole before its value is looked at. */
const RULES: [RegExp, string][] = [
  [/token=[^&\s"]+/gi, 'token=***'],
  [/Authorization[:=]\s*(?:Bearer\s+)?\S+/gi, 'Authorization=***'],
  [JWT, '***'],
  [/(secret|password|passwd|pwd)(["':=\s]+)[^&\s",}]+/gi, '$1$2***'],
  [/((?:api_?)?key)=[^&\s"]+/gi, '$1=***'],
  [/("(?:[^"\\]*token|authorization)\\?"\s*:\s*\\?")(?:\\[^"]|[^"\\])*/gi, '$1***'],
];

/** Masks everything that could let a reader of the log act as its owner. */
export const redactSecrets = (text: string): string =>
  RULES.reduce((masked, [pattern, replacement]) => masked.replace(pattern, replacement), text);

export const redactJwts = (text: string): string => (text.includes('eyJ') ? text.replace(JWT, '***') : text);
