/*
 * Checks which step a device verification opens with: a table of challenges at one fixed time,
 * then the case without a challenge, where the device limit decides.
 */
import { expect, test } from 'vitest';
import { deviceVerifyMode } from './deviceVerifyMode';

/**
 * The rows around it pin the boundary: NOW + 1 still waits, NOW itself is ready.
 */
const NOW = 1000;
const sq = 'security_question';

test.each([
  ['a code went out', { sentTo: ['Phone'], recovery: { available: true } }, 'code'],
  ['no other device, but a question', { sentTo: [], fallback: sq, recovery: { available: true } }, 'sq'],
  ['no other device and no question', { sentTo: [], recovery: { available: true } }, 'recovery'],
  ['a request that waits', { sentTo: ['Phone'], recovery: { available: true, eligibleAt: NOW + 1 } }, 'recovery'],
  ['a request whose time has come', { sentTo: [], recovery: { available: true, eligibleAt: NOW } }, 'recovery'],
])('%s', (_, challenge, expected) => expect(deviceVerifyMode(challenge, false, NOW)).toBe(expected));

test('one device too many', () => expect(deviceVerifyMode(null, true, NOW)).toBe('limit'));
