/*
 * Runs the store against a mocked API, mostly to check what happens when loads, saves and edits
 * overlap. Each test starts from a freshly loaded configuration and steers the timing through
 * promises that it resolves itself. The others check which fields a save sends, when a scope is
 * refused, and how a vanished persona template is replaced.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import {
  addReplyPersonaTemplate,
  getAiConfig,
  getReplyPersonaTemplates,
  saveAiConfig,
  searchUsersByKeyword,
  updateReplyPersonaTemplate,
} from '@/api/managerApi';
import { parseAiReplyConfig, serializeAiReplyConfig } from './aiReplyModel';
import {
  getAiReplyState,
  isAiReplyDirty,
  loadAiReply,
  loadOwnedUsers,
  openPersonaCard,
  resetAiReply,
  saveAiReply,
  savePersonaCard,
  updateDraft,
} from './aiReplyStore';

vi.mock('@/api/managerApi');
vi.mock('@/api/aiOpsApi', () => ({ requestAiOverview: async () => ({ data: {} }) }));
vi.mock('@/store/displayNames', () => ({ resolveDisplayNames: async () => new Map() }));

/**
 * Queues the answer to one call of getAiConfig. Several queued answers are used up in order, so
 * each has to be set before the load that should get it.
 */
const config = (data: object) => vi.mocked(getAiConfig).mockResolvedValueOnce({ data } as never);

// The mock is reset as well as the store, since an answer left over from one test would otherwise
// be served to the next.
beforeEach(async () => {
  resetAiReply();
  vi.mocked(getAiConfig).mockReset();
  config({ personaName: 'Wren' });
  await loadAiReply();
});

test('an earlier load that answers late wipes nothing', async () => {
  // Holds the resolver of the first request. A promise runs its executor at once, so it is set
  // before loadAiReply is called.
  let answer = (_: never) => {};
  vi.mocked(getAiConfig).mockReturnValueOnce(new Promise((resolve) => (answer = resolve)));
  // Not awaited, so that the second load can overtake it.
  const late = loadAiReply();
  config({ personaName: 'Anders' });
  await loadAiReply();
  updateDraft((draft) => ({ ...draft, purpose: 'comfort' }));
  // The old answer arrives after a newer load and an edit; both have to survive it.
  answer({ data: { personaName: 'Wren' } } as never);
  await late;
  expect(getAiReplyState().draft).toMatchObject({ purpose: 'comfort', persona: { name: 'Anders' } });
});

test('what is changed while a save runs stays unsaved, and a second save does nothing', async () => {
  updateDraft((draft) => ({ ...draft, enabled: true }));
  vi.mocked(saveAiConfig).mockResolvedValue({ data: {} } as never);
  const saving = saveAiReply();
  // Made after the save has begun, so it is not part of what that save sends. That is why the
  // draft is still dirty at the end although the save returned 'ok'.
  updateDraft((draft) => ({ ...draft, purpose: 'motivate' }));
  expect(await saveAiReply()).toBe('busy');
  expect(await saving).toBe('ok');
  expect(isAiReplyDirty()).toBe(true);
});

test('whoever leaves while a save runs and comes back finds what was saved', async () => {
  // Plays the server's memory: loads read it, and a save changes it only once `finish` has been
  // called.
  let server: object = { purpose: 'comfort' };
  vi.mocked(getAiConfig).mockImplementation(async () => ({ data: server }) as never);
  let finish = () => {};
  vi.mocked(saveAiConfig).mockImplementationOnce(async (changes) => {
    // `finish` does nothing until saveAiConfig has been called. The test calls it without awaiting
    // anything first, so it relies on saveAiReply sending its request synchronously.
    await new Promise<void>((resolve) => (finish = resolve));
    server = { ...server, ...changes };
    return {} as never;
  });
  updateDraft((draft) => ({ ...draft, purpose: 'motivate' }));
  const saving = saveAiReply();
  resetAiReply();
  // Starts while the save is still pending. If it read the server straight away it would get
  // 'comfort', so the expected 'motivate' shows that it waits for the save.
  const loading = loadAiReply();
  finish();
  await Promise.all([saving, loading]);
  expect(getAiReplyState().draft?.purpose).toBe('motivate');
  expect(isAiReplyDirty()).toBe(false);
});

test('a save says only what was changed here, and then shows what another device has changed', async () => {
  // A complete configuration, so that no field is sent merely for being absent from the server.
  const stored = { ...serializeAiReplyConfig(parseAiReplyConfig({ enabled: true, userList: ['ben'] })) };
  config(stored);
  await loadAiReply();
  vi.mocked(saveAiConfig).mockResolvedValue({ data: {} } as never);
  updateDraft((draft) => ({ ...draft, purpose: 'comfort' }));
  // Answers the load that follows the save, with a change to `enabled` that was not made here.
  config({ ...stored, enabled: false, purpose: 'comfort' });
  await saveAiReply();
  expect(saveAiConfig).toHaveBeenLastCalledWith({ purpose: 'comfort' });
  // Waits, because the new state may arrive after saveAiReply has already resolved.
  await vi.waitFor(() => expect(getAiReplyState().draft).toMatchObject({ enabled: false, purpose: 'comfort' }));
  updateDraft((draft) => ({ ...draft, userList: ['ben', 'dana'] }));
  await saveAiReply();
  // The mode did not change, but it travels with the list, as does the list that the edit started
  // from.
  expect(saveAiConfig).toHaveBeenLastCalledWith({
    mode: 'exclude',
    userList: ['ben', 'dana'],
    userListBefore: ['ben'],
  });
});

test('a persona that was deleted on another device is saved as a new one', async () => {
  openPersonaCard('edit', parseAiReplyConfig({ personaName: 'Wren' }).persona, 'gone');
  // The update is refused and the reloaded list does not contain 'gone', so the card is added anew
  // and comes back with the new ID.
  vi.mocked(updateReplyPersonaTemplate).mockRejectedValue({ errCode: 1002 });
  vi.mocked(getReplyPersonaTemplates).mockResolvedValue({ data: { items: [{ templateID: 'other' }] } } as never);
  vi.mocked(addReplyPersonaTemplate).mockResolvedValue({ data: { templateID: 'new' } } as never);
  expect(await savePersonaCard()).toMatchObject({ name: 'Wren', templateID: 'new' });
});

test('a scope with nobody in it, or with somebody else’s users, is not saved', async () => {
  // Clears earlier calls, so that the count checked further down covers this test alone.
  vi.mocked(saveAiConfig).mockReset();
  updateDraft((draft) => ({ ...draft, enabled: true, mode: 'include' }));
  expect(await saveAiReply()).toBe('scopeEmpty');
  updateDraft((draft) => ({ ...draft, userList: ['ben', 'stranger'] }));
  // The server names the same person twice; the store is expected to keep one entry.
  vi.mocked(saveAiConfig).mockRejectedValueOnce({ errCode: 1001, data: { invalidUserIDs: ['stranger', 'stranger'] } });
  expect(await saveAiReply()).toBe('scopeInvalid');
  expect(getAiReplyState().invalidIDs).toEqual(['stranger']);
  // Now ownership is known here too, and 'stranger' is not among the owned users. The next save is
  // refused without a request, which is why the count stays at 1.
  vi.mocked(searchUsersByKeyword).mockResolvedValue({ data: { users: [{ userID: 'ben' }] } } as never);
  await loadOwnedUsers();
  expect(await saveAiReply()).toBe('scopeInvalid');
  expect(saveAiConfig).toHaveBeenCalledTimes(1);

  // nor does it keep anybody from turning the AI off
  vi.mocked(saveAiConfig).mockResolvedValue({} as never);
  updateDraft((draft) => ({ ...draft, enabled: false, userList: [] }));
  expect(await saveAiReply()).toBe('ok');
});

test('where thousands belong to the organisation, the server says who does not', async () => {
  // Each page comes back full, so no short page ever marks the end of the list, and 'zoe' is on
  // none of them. The save still has to go through: not having found her is no proof that she is
  // not owned.
  vi.mocked(searchUsersByKeyword).mockImplementation(async (_, page, count) => {
    const users = Array.from({ length: count }, (_, index) => ({ userID: `${page} ${index}` }));
    return { data: { users } } as never;
  });
  vi.mocked(saveAiConfig).mockResolvedValue({} as never);
  updateDraft((draft) => ({ ...draft, enabled: true, mode: 'include', userList: ['zoe'] }));
  await loadOwnedUsers();
  expect(await saveAiReply()).toBe('ok');
});
