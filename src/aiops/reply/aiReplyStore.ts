import { create } from 'zustand';
import { type QuietHours, requestGroupPumpConfig } from '@/aiops/groupPumpApi';
import { isAiPermissionDenied } from '@/aiops/permitted';
import {
  addReplyPersonaTemplate,
  deleteReplyPersonaTemplate,
  getAiConfig,
  getReplyPersonaTemplates,
  saveAiConfig,
  searchUsersByKeyword,
  updateReplyPersonaTemplate,
} from '@/api/managerApi';
import { fieldsOf, type JsonRecord, textOf } from '@/base/records';
import { createFreshReads, createGenerationCounter } from '@/base/singleFlight';
import { MAX_LISTED_NAMES } from '@/format/names';
import { i18n } from '@/i18n/i18n';
import { aiOverview } from '@/store/aiOverview';
import { resolveDisplayNames } from '@/store/displayNames';
import { askAgain, askNow } from '@/store/queries';
import {
  aiReplyChanges,
  draftsDiffer,
  invalidScopeIDs,
  isFreshConfig,
  isScopeIncludeEmpty,
  type OwnedUsers,
  parseAiReplyConfig,
} from './aiReplyModel';
import { personaTemplatePayload } from './personaCard';
import { type AiReplyDraft, DEFAULT_QUIET_WINDOW, type ReplyPersona, type ReplyPersonaTemplate } from './replyConfig';

interface PersonaCard {
  /** a template is looked at, one of the operator's own is changed, or a new one is written */
  mode: 'use' | 'edit' | 'create';
  /** '' when nothing is changed */
  editingID: string;
  form: ReplyPersona;
  saving: boolean;
}

interface AiReplyState {
  status: 'loading' | 'data' | 'error';
  permissionDenied: boolean;
  /** as the server gave it */
  stored: JsonRecord;
  /** as last loaded or saved */
  base: AiReplyDraft | null;
  draft: AiReplyDraft | null;
  /** had never been set up when it was loaded */
  fresh: boolean;
  saving: boolean;
  todayReplies: number | null;
  paused: string;
  quiet: QuietHours;
  templates: { status: 'loading' | 'data' | 'error'; items: ReplyPersonaTemplate[] };
  /** the operator's own users; null while they are not known */
  owned: OwnedUsers | null;
  ownedFailed: boolean;
  /** the server refused them */
  invalidIDs: string[];
  card: PersonaCard | null;
}

const INITIAL: AiReplyState = {
  status: 'loading',
  permissionDenied: false,
  stored: {},
  base: null,
  draft: null,
  fresh: false,
  saving: false,
  todayReplies: null,
  paused: 'none',
  quiet: DEFAULT_QUIET_WINDOW,
  templates: { status: 'loading', items: [] },
  owned: null,
  ownedFailed: false,
  invalidIDs: [],
  card: null,
};

const OWNED_PAGE = 100;
const OWNED_MAX = 2000;

export const useAiReplyStore = create<AiReplyState>()(() => INITIAL);
const { getState, setState } = useAiReplyStore;
export const getAiReplyState = getState;

/** Only the latest load of each kind writes, and none after a reset. */
const configLoads = createGenerationCounter();
const ownedLoads = createGenerationCounter();

/** Goes on when its page is left: what is read before its end may be what was before. */
let lastSave: Promise<unknown> = Promise.resolve();

async function loadOverviewBits(load: number): Promise<void> {
  try {
    const { today, paused, groups } = await askNow(aiOverview);
    if (!configLoads.isCurrent(load)) return;
    setState({ todayReplies: today?.privateReplies ?? 0, paused: paused?.state ?? 'none' });
    const [group] = groups ?? [];
    if (!group) return;
    const { data: quiet } = await requestGroupPumpConfig(group.groupID);
    if (configLoads.isCurrent(load) && quiet) setState({ quiet });
  } catch (error) {
    console.warn('[ai-reply] overview bits failed', error);
  }
}

export async function loadAiReply(): Promise<void> {
  const load = configLoads.bump();
  setState({ status: 'loading', permissionDenied: false });
  // whether it went well is told by who saved
  await lastSave.catch(() => {});
  try {
    const stored = fieldsOf((await getAiConfig()).data);
    const draft = parseAiReplyConfig(stored);
    if (!configLoads.isCurrent(load)) return;
    setState({ stored, base: draft, draft, fresh: isFreshConfig(draft), invalidIDs: [], status: 'data' });
    void loadOverviewBits(load);
    if (draft.userList.length > 0) void loadOwnedUsers();
  } catch (error) {
    if (!configLoads.isCurrent(load)) return;
    console.warn('[ai-reply] load failed', error);
    setState({ status: 'error', permissionDenied: isAiPermissionDenied(error) });
  }
}

export function resetAiReply(): void {
  configLoads.bump();
  ownedLoads.bump();
  setState(INITIAL);
}

export function updateDraft(change: (draft: AiReplyDraft) => AiReplyDraft): void {
  const { draft } = getState();
  if (draft) setState({ draft: change(draft) });
}

export const isDirty = ({ base, draft }: Pick<AiReplyState, 'base' | 'draft'>): boolean =>
  base !== null && draft !== null && draftsDiffer(base, draft);
export const isAiReplyDirty = (): boolean => isDirty(getState());

const resolveNamesOf = (userIDs: readonly string[]) => void resolveDisplayNames(userIDs.slice(0, MAX_LISTED_NAMES));

/** Those whom the server does not take for the operator's users. */
function refusedIDsOf(error: unknown): string[] {
  const { invalidUserIDs } = fieldsOf(fieldsOf(error).data);
  return Array.isArray(invalidUserIDs) ? invalidUserIDs.filter((userID) => typeof userID === 'string') : [];
}

/** Another device may have changed what was not changed here. */
async function showSaved(saved: AiReplyDraft): Promise<void> {
  try {
    const stored = fieldsOf((await getAiConfig()).data);
    const { base: current, draft: shown } = getState();
    if (current !== saved || shown !== saved) return;
    const draft = parseAiReplyConfig(stored);
    setState({ stored, base: draft, draft });
  } catch (error) {
    console.warn('[ai-reply] not read again after the save', error);
  }
}

export async function saveAiReply(): Promise<'busy' | 'scopeEmpty' | 'scopeInvalid' | 'ok'> {
  const state = getState();
  const { stored, base, draft } = state;
  if (!draft || !base || state.saving) return 'busy';
  // nothing in the list may keep the operator from turning it off
  if (draft.enabled && isScopeIncludeEmpty(draft)) return 'scopeEmpty';
  if (draft.enabled && invalidScopeIDs(draft, state).length > 0) return 'scopeInvalid';
  setState({ saving: true });
  try {
    const changes = aiReplyChanges(stored, base, draft);
    lastSave = saveAiConfig(changes);
    await lastSave;
    askAgain(['ai']);
    setState({ stored: { ...stored, ...changes }, base: draft });
    void showSaved(draft);
    return 'ok';
  } catch (error) {
    const refused = refusedIDsOf(error);
    if (refused.length === 0) throw error;
    setState(({ invalidIDs }) => ({ invalidIDs: [...new Set([...invalidIDs, ...refused])] }));
    resolveNamesOf(refused);
    return 'scopeInvalid';
  } finally {
    setState({ saving: false });
  }
}

/** Of more people than are read here only the server knows whose they are: it refuses the others by name. */
const ANYBODY: OwnedUsers = { has: () => true };

async function fetchOwnedUserIDs(): Promise<OwnedUsers> {
  const owned = new Set<string>();
  for (let page = 1; ; page++) {
    const { users = [] } = (await searchUsersByKeyword('', page, OWNED_PAGE)).data;
    for (const { userID } of users) owned.add(userID);
    if (users.length < OWNED_PAGE) return owned;
    if (owned.size >= OWNED_MAX) return ANYBODY;
  }
}

export async function loadOwnedUsers(): Promise<void> {
  const load = ownedLoads.bump();
  setState({ ownedFailed: false });
  try {
    const owned = await fetchOwnedUserIDs();
    if (!ownedLoads.isCurrent(load)) return;
    setState({ owned });
    const { draft, invalidIDs } = getState();
    if (draft) resolveNamesOf(invalidScopeIDs(draft, { owned, invalidIDs }));
  } catch (error) {
    if (!ownedLoads.isCurrent(load)) return;
    console.warn('[ai-reply] owned users failed', error);
    setState({ ownedFailed: true });
  }
}

export function removeScopeIDs(userIDs: readonly string[]): void {
  const stays = (userID: string) => !userIDs.includes(userID);
  updateDraft((draft) => ({ ...draft, userList: draft.userList.filter(stays) }));
  setState(({ invalidIDs }) => ({ invalidIDs: invalidIDs.filter(stays) }));
}

// Personas

const templateLanguage = (): 'zh' | 'en' => (/^zh/i.test(i18n.resolvedLanguage ?? i18n.language) ? 'zh' : 'en');

const { read, noteChange } = createFreshReads();

export async function loadPersonaTemplates(): Promise<ReplyPersonaTemplate[]> {
  setState(({ templates: { items } }) => ({ templates: { status: 'loading', items } }));
  try {
    const { items = [] } = (await read(() => getReplyPersonaTemplates<ReplyPersonaTemplate>(templateLanguage()))).data;
    setState({ templates: { status: 'data', items } });
    return items;
  } catch (error) {
    console.warn('[ai-reply] templates failed', error);
    setState({ templates: { status: 'error', items: [] } });
    return [];
  }
}

export const openPersonaCard = (mode: PersonaCard['mode'], form: ReplyPersona, editingID = ''): void =>
  setState({ card: { mode, editingID, form, saving: false } });

export function updateCardForm(change: (form: ReplyPersona) => ReplyPersona): void {
  const { card } = getState();
  if (card) setState({ card: { ...card, form: change(card.form) } });
}

export const closePersonaCard = (): void => setState({ card: null });

const setCardSaving = (saving: boolean) => setState(({ card }) => ({ card: card && { ...card, saving } }));

/** The persona may have been deleted on another device: what was written for it becomes a new one. */
async function updateOrAddTemplate(body: JsonRecord, templateID: string) {
  try {
    return await updateReplyPersonaTemplate({ ...body, templateID });
  } catch (error) {
    const items = await loadPersonaTemplates();
    const isGone = getState().templates.status === 'data' && items.every((item) => item.templateID !== templateID);
    if (!isGone) throw error;
    return addReplyPersonaTemplate(body);
  }
}

/** Adds the card as a template or changes the one that it was made of; gives the form as it was saved. */
export async function savePersonaCard(): Promise<ReplyPersona> {
  const { card } = getState();
  if (!card || card.saving) throw new Error('busy');
  setCardSaving(true);
  try {
    const { mode, form, editingID } = card;
    const body = personaTemplatePayload(form, templateLanguage());
    const { data } = await (mode === 'edit' ? updateOrAddTemplate(body, editingID) : addReplyPersonaTemplate(body));
    noteChange();
    const templateID = textOf(fieldsOf(data).templateID) || editingID;
    await loadPersonaTemplates();
    return { ...form, templateID };
  } finally {
    setCardSaving(false);
  }
}

const withoutTemplate = (draft: AiReplyDraft | null, templateID: string): AiReplyDraft | null =>
  draft?.persona.templateID === templateID ? { ...draft, persona: { ...draft.persona, templateID: '' } } : draft;

/** A configuration that was made with it keeps its texts. */
export async function deletePersonaTemplate(templateID: string): Promise<void> {
  await deleteReplyPersonaTemplate(templateID);
  noteChange();
  setState(({ base, draft }) => ({
    base: withoutTemplate(base, templateID),
    draft: withoutTemplate(draft, templateID),
  }));
  await loadPersonaTemplates();
}
