/*
 * Drives the update machine against a made-up phone and checks the phases it passes through. The
 * prepare function supplies dependencies that succeed, and each test replaces just those that
 * should behave differently. Waits are recorded instead of slept, so the retry delays can be
 * compared as numbers.
 */
import { expect, test, vi } from 'vitest';
import { createUpdateMachine, type UpdateDeps, type UpdateState } from './updateMachine';

const FILE = { url: 'https://app.example/3.2.0.apk', sha256: 'ab'.repeat(32) };

function prepare(phone: Partial<UpdateDeps> = {}, file = FILE) {
  const waits: number[] = [];
  const shown: UpdateState['phase'][] = [];
  const deps: UpdateDeps = {
    supported: true,
    download: async (_, onProgress) => {
      onProgress(5, 10);
      return '/package.apk';
    },
    cancel: vi.fn(),
    canInstall: async () => true,
    openInstallSettings: vi.fn(),
    install: vi.fn(async () => {}),
    // Notes the delay and resolves at once.
    wait: async (ms) => void waits.push(ms),
    log: () => {},
    ...phone,
  };
  const machine = createUpdateMachine(file, deps, ({ phase }) => shown.push(phase));
  return { machine, deps, waits, shown };
}

/**
 * Rejects with a plain object, since the code field is what readErrCodeText looks at first. The
 * tests call it inside a dependency, so the rejection arises only when the machine is there to
 * catch it.
 */
const refusal = (code: string) => Promise.reject({ code });

test('brings a package to the installer', async () => {
  const { machine, deps, shown } = prepare();
  await machine.start();
  // "downloading" comes twice: once from the start and once from the single progress report.
  expect(shown).toEqual(['downloading', 'downloading', 'verifying', 'readyToInstall']);
  expect(deps.install).toHaveBeenCalledWith('/package.apk', FILE.sha256);
});

test('a network that fails is tried three times, and another three when asked', async () => {
  const { machine, waits } = prepare({ download: () => refusal('TIMEOUT') });
  await machine.start();
  expect(machine.state).toMatchObject({ phase: 'failed', failure: 'network', failedAttempts: 1 });
  await machine.start();
  // Three tries have two waits between them, and the second start begins again at 1000. The count
  // of failed attempts rises once per start, not once per try.
  expect([waits, machine.state.failedAttempts]).toEqual([[1000, 3000, 1000, 3000], 2]);
});

// The last two rows are stopped by the check in start, before any download. The empty list of
// waits shows that none of the five is retried.
test.each([
  ['a wrong digest', { download: () => refusal('CHECKSUM_ERROR') }, FILE, 'integrity'],
  ['a full phone', { download: () => refusal('STORAGE_FAILED') }, FILE, 'storage'],
  ['an installer that does not open', { install: () => refusal('BUSY') }, FILE, 'install'],
  ['a digest in capitals', {}, { ...FILE, sha256: 'AB'.repeat(32) }, 'unsupported'],
  ['another shell', { supported: false }, FILE, 'unsupported'],
] as const)('%s is told and not tried again', async (_, phone, file, failure) => {
  const { machine, waits } = prepare(phone, file);
  await machine.start();
  expect([machine.state.phase, machine.state.failure, waits]).toEqual(['failed', failure, []]);
});

test('without the permission it waits for the person to come back from the settings', async () => {
  let isAllowed = false;
  const { machine, deps } = prepare({ canInstall: async () => isAllowed });
  await machine.start();
  // Coming back without the permission must neither fail nor install.
  await machine.onResumed();
  expect(machine.state.phase).toBe('needsPermission');
  isAllowed = true;
  await machine.onResumed();
  expect([machine.state.phase, vi.mocked(deps.install).mock.calls.length]).toEqual(['readyToInstall', 1]);
});

test('a download that was cancelled changes nothing any more', async () => {
  let end = (_: object) => {};
  const { machine, deps } = prepare({ download: () => new Promise((_, reject) => (end = reject)) });
  // Runs synchronously as far as the download's promise, so the reject function is already in
  // "end" when cancel is called.
  const running = machine.start();
  machine.cancel();
  end({ code: 'CANCELLED' });
  await running;
  // The late rejection belongs to a cancelled run, so it must not turn idle into failed.
  expect([machine.state.phase, vi.mocked(deps.cancel).mock.calls.length]).toEqual(['idle', 1]);
});
