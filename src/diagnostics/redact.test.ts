/*
 * Runs a table of log texts through redactSecrets and compares the whole result, so a row fails
 * both when a secret survives and when harmless text beside it changes.
 */
import { expect, test } from 'vitest';
import { redactSecrets } from './redact';

/**
 * Long enough for the JWT pattern, which needs 15 characters after "eyJ" and 5 after the first
 * point; a shorter sample would come back unmasked.
 */
const jwt = 'eyJhbGciOiJIUzI1NiJ9eyJ.c2VjcmV0.signature_-x';

test.each([
  ['a token in a query', 'GET /ws?token=abc123&platform=5', 'GET /ws?token=***&platform=5'],
  ['a header', 'Authorization: Bearer abc.def next', 'Authorization=*** next'],
  ['a JWT anywhere', `login with ${jwt} failed`, 'login with *** failed'],
  ['a password in JSON', '{"password":"hunter2","account":"alice"}', '{"password":"***","account":"alice"}'],
  ['a password in a query', 'a=1&pwd=hunter2&b=2', 'a=1&pwd=***&b=2'],
  ['an API key', 'https://x/?api_key=k-1&q=2', 'https://x/?api_key=***&q=2'],
  [
    'tokens in JSON',
    '{"chatToken":"a1b2","imToken" : "c3","userID":"u1"}',
    '{"chatToken":"***","imToken" : "***","userID":"u1"}',
  ],
  [
    'tokens in JSON inside JSON',
    String.raw`{"data":"{\"chatToken\":\"a1b2\",\"n\":1}"}`,
    String.raw`{"data":"{\"chatToken\":\"***\",\"n\":1}"}`,
  ],
  ['ordinary words', 'token refreshed, tokens: 3, keyboard=open', 'token refreshed, tokens: 3, keyboard=open'],
])('%s', (_, text, expected) => {
  expect(redactSecrets(text)).toBe(expected);
});
