/*
 * Checks the pure parts of the deletion logic: reading the precheck reply, building the
 * requirement rows and sorting the errors. No request is sent.
 */
import { expect, test, vi } from 'vitest';

// Vitest lifts these mocks above the imports. Empty modules are enough, because the functions
// tested here call nothing from them.
vi.mock('./session', () => ({}));
vi.mock('./accountApi', () => ({}));

import { classifyDeletionError, deletionRequirementRows, normalizeDeletionPrecheck } from './accountDeletion';

// Days are cut to whole ones, 7.5 to 7. Any blocker overrules `eligible: true`, even one with an
// unknown code, and an unreadable reply counts as not eligible.
test.each([
  ['nothing in the way', { eligible: true, blockers: [], coolOffDays: 7.5 }, { eligible: true, coolOffDays: 7 }],
  ['"eligible" beside a blocker', { eligible: true, blockers: [{ code: 'wallet_balance' }] }, { eligible: false }],
  ['something unknown in the way', { eligible: true, blockers: [{ code: 'court_order' }] }, { eligible: false }],
  ['no answer that can be read', 'oops', { eligible: false, blockers: [] }],
])('%s', (_, reply, expected) => {
  expect(normalizeDeletionPrecheck(reply)).toMatchObject(expected);
});

test('each requirement says what is missing; an operator reads only who can delete the account', () => {
  const blocked = deletionRequirementRows([{ code: 'group_owner', groupCount: 2 }, { code: 'wallet_pending' }]);
  // The rows keep a fixed order whatever the order of the blockers, which is why the group row is
  // read at index 3 below.
  expect(blocked.map(({ ok }) => ok)).toEqual([true, false, true, false]);
  expect(blocked[3]).toMatchObject({ textKey: 'uirAccountDeletionBlockerGroupOwner', textParams: { count: 2 } });
  expect(deletionRequirementRows([{ code: 'group_owner' }])[3]?.textKey).toBe('uirAccountDeletionBlockerGroupOwnerOne');
  expect(deletionRequirementRows([{ code: 'wallet_balance' }, { code: 'operator_account' }])).toHaveLength(1);
});

// `toEqual` ignores undefined properties, so the row without a time checks the kind more than the
// field.
test.each([
  [{ errCode: 20001 }, { kind: 'wrongPassword' }],
  [
    { errCode: 21503, data: { allowedAt: 5 } },
    { kind: 'fresh', allowedAt: 5 },
  ],
  [
    { errCode: 21503, data: {} },
    { kind: 'fresh', allowedAt: undefined },
  ],
  [new Error('Network Error'), { kind: 'network' }],
  [{ errCode: 500 }, { kind: 'other' }],
])('%o', (error, failure) => {
  expect(classifyDeletionError(error)).toEqual(failure);
});
