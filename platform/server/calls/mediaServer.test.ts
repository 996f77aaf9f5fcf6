/*
 * Checks the signed key that lets one person into one media room, and the reading of call settings
 * from an environment object. Both tests work on values alone, with no server started, and share
 * one server record: it signs the key in the first and is the expected result in the second.
 */
import { createHmac } from 'node:crypto';
import { expect, test } from 'vitest';
import { mediaServerToken, readCallSettings } from './mediaServer';

const server = { url: 'wss://calls.example', key: 'key', secret: 'secret' };

test('the key to a media server opens one room to one person', () => {
  const [header = '', claims = '', signature] = mediaServerToken(server, 'alice', 'c1').split('.');
  expect(signature).toBe(createHmac('sha256', 'secret').update(`${header}.${claims}`).digest('base64url'));
  const { iss, sub, exp, video } = JSON.parse(Buffer.from(claims, 'base64url').toString());
  expect({ iss, sub, room: video.room, join: video.roomJoin }).toEqual({
    iss: 'key',
    sub: 'alice',
    room: 'c1',
    join: true,
  });
  // The claim counts seconds and the clock milliseconds, hence the factor of 1000.
  expect(exp * 1000).toBeGreaterThan(Date.now());
});

test('settings that cannot work are refused before anybody calls', () => {
  const turn = [{ urls: 'turn:turn.example', username: 'u', credential: 'c' }];
  expect(readCallSettings({})).toEqual({ mediaServer: null, iceServers: [] });
  expect(readCallSettings({ ICE_SERVERS: JSON.stringify(turn) }).iceServers).toEqual(turn);
  const whole = { CALL_SERVER: server.url, CALL_SERVER_KEY: 'key', CALL_SERVER_SECRET: 'secret' };
  expect(readCallSettings(whole).mediaServer).toEqual(server);
  // An empty secret counts as not given, so two of three settings remain and the reading throws.
  expect(() => readCallSettings({ ...whole, CALL_SERVER_SECRET: '' })).toThrow('belong together');
  expect(() => readCallSettings({ ...whole, CALL_SERVER: 'https://calls.example' })).toThrow('wss://');
  expect(() => readCallSettings({ ICE_SERVERS: 'turn:turn.example' })).toThrow('JSON');
});
