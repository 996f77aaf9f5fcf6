import { expect, test } from 'vitest';
import type { ImMessage } from '@/im/types';
import { locationNameOf } from './locationName';

test.each([
  ['a plain name', 'Heron Point', 'Heron Point'],
  ['a name in JSON', '{"name":"Heron Point","latitude":54}', 'Heron Point'],
  ['JSON without a name', ' {"latitude":54}', ''],
  ['no text at all', 7, ''],
])('a place: %s', (_, description, expected) => {
  expect(locationNameOf({ locationElem: { description } } as unknown as ImMessage)).toBe(expected);
});
