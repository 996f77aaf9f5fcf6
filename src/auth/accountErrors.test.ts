/*
 * Checks how raw errors of the account server are sorted into the cases that the sign-in and
 * verification pages act on, including replies with missing or odd fields. The errors are plain
 * objects, so no server is needed.
 */
import { expect, test } from 'vitest';
import { accountErrorKey, classifyLoginError, classifyVerifyError, retryAfterOf } from './accountErrors';

/**
 * The waiting time ends at 100; the tests ask at 99 and at 100 to catch both sides of that limit.
 */
const times = { createdAt: 1, coolOffEndsAt: 100, deadlineAt: 200 };

// Codes and seconds may come as text. A pending deletion without all its times falls back to the
// general error, as the page could not say when it ends.
test.each([
  ['a wrong password', { errCode: 20001 }, { kind: 'badCredentials' }],
  ['a code given as text', { errCode: '20002' }, { kind: 'badCredentials' }],
  [
    'a deletion within its waiting time',
    { errCode: 21301, data: times },
    { kind: 'deletionPending', phase: 'coolOff' },
  ],
  [
    'a deletion without its times',
    { errCode: 21301, data: { createdAt: 1 } },
    { kind: 'error', key: 'operationFailed' },
  ],
  ['too many tries', { errCode: 20024, data: { retryAfterSec: '30' } }, { kind: 'rateLimited', retryAfterSec: 30 }],
  ['a server that hangs', new Error('timeout of 25000ms exceeded'), { kind: 'network' }],
  ['a suspended account', { errCode: 20012 }, { kind: 'error', key: 'errCodeAccountSuspended' }],
])('a login refused: %s', (_, error, expected) => expect(classifyLoginError(error, 99)).toMatchObject(expected));

test('a deletion whose waiting time is over', () => {
  // At exactly 100 the waiting time is already over.
  expect(classifyLoginError({ errCode: 21301, data: times }, 100)).toMatchObject({ phase: 'pending' });
});

// `errDlt` carries JSON as text, here with a leading space. Broken JSON, zero and fractions give
// undefined rather than an error or a wait that makes no sense.
test.each([
  [{ data: { retryAfterSec: 9 } }, 9],
  [{ errDlt: ' {"retryAfterSec": 12}' }, 12],
  [{ errDlt: '{broken' }, undefined],
  [{ data: { retryAfterSec: 0 } }, undefined],
  [{ data: { retryAfterSec: 2.5 } }, undefined],
])('the time to wait in %j', (error, expected) => expect(retryAfterOf(error)).toBe(expected));

test('texts and kinds of other failures', () => {
  // 503 is not in the account table, so its text comes from the shared lookup; an unknown code
  // ends at the general text.
  expect([503, 29999].map((errCode) => accountErrorKey({ errCode }))).toEqual(['errCodeServerBusy', 'operationFailed']);
  expect(classifyVerifyError({ errCode: 21505, data: { attemptsLeft: 1 } })).toEqual({
    kind: 'codeWrong',
    attemptsLeft: 1,
  });
  expect(classifyVerifyError({ errCode: 21506 })).toMatchObject({ kind: 'challengeGone' });
  expect(classifyVerifyError({})).toEqual({ kind: 'other' });
});
