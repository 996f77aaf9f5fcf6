/*
 * Checks which kind `fileSafetyOf` gives a file for its address, name and policy, and under which
 * name the file goes on.
 */
import { expect, test, vi } from 'vitest';
import { mediaHosts } from '@/base/config';
import { fileSafetyOf } from './FileMessage';

vi.mock('@/im/imsdk', () => ({ IMSDK: {} }));

/**
 * Lies under the configured storage base, unlike the address in the "elsewhere" row.
 */
const stored = `${mediaHosts.storageBase}/object/1/file`;
const safety = (sourceUrl: string, fileName: string, policy?: 'blocked' | 'download') =>
  fileSafetyOf({ fileElem: { sourceUrl, fileName, fileSize: 1, fileType: '' } }, policy);

test.each([
  ['a document', `${stored}.pdf`, 'plan.pdf', 'download', 'normal', 'plan.pdf'],
  ['a program', `${stored}.exe`, 'setup.exe', 'download', 'dangerous', 'setup.exe'],
  ['a program on a phone', `${stored}.exe`, 'setup.exe', 'blocked', 'blocked', 'setup.exe'],
  ['a program that is called a document', `${stored}.exe`, 'plan.pdf', 'download', 'dangerous', 'plan.exe'],
  ['a document from elsewhere', 'https://elsewhere.org/plan.pdf', 'plan.pdf', 'download', 'untrusted', 'plan.pdf'],
  ['a link that is none', 'javascript:alert(1)', '', 'download', 'untrusted', 'file'],
] as const)('%s', (_, url, fileName, policy, kind, name) => {
  // `ext` is not compared.
  expect(safety(url, fileName, policy)).toMatchObject({ kind, name });
});
