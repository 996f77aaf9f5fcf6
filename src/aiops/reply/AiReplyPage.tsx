/*
 * Draws the settings page for AI replies on top of one shared store, which holds the draft, the
 * base it is compared with and the load and save state. Mounting the page loads the store and
 * unmounting resets it. In between, the rows change the draft through updateDraft or push a
 * subpage, and the store's new values redraw the summary, notices and switches. The bar's save
 * button and the leave dialog both go through save, whose result tells the dialog whether the page
 * may close. The bar's back button and the registered back handler share one check for unsaved
 * changes.
 */
import { Fragment, useEffect, useRef, useState } from 'react';
import { AI_REPLY_PATH, aiActivityPathForKind, purposeLabelKey } from '@/aiops/aiOverview';
import { quietHoursText } from '@/aiops/groupPumpRules';
import { useLatest } from '@/base/useLatest';
import { listedNameCount } from '@/format/names';
import { i18n, t, tMobile } from '@/i18n/i18n';
import { BACK_PRIORITY, registerBackHandler } from '@/mobile/shell/frame/backHandlers';
import { useClosePage } from '@/mobile/shell/frame/useClosePage';
import { pushPage, useNavStore } from '@/mobile/shell/frame/useNavStore';
import { useDisplayNames } from '@/store/displayNames';
import { groupErrorKey } from '@/store/groupErrors';
import { useReloadHold } from '@/store/reloadHold';
import { AsyncView } from '@/ui/AsyncView';
import { Button } from '@/ui/Button';
import { EntryRow } from '@/ui/EntryRow';
import { showOverlay, showToast } from '@/ui/feedback';
import { InlineNotice } from '@/ui/InlineNotice';
import { ListSection } from '@/ui/ListSection';
import { SkeletonList } from '@/ui/Skeleton';
import { SwitchRow } from '@/ui/SwitchRow';
import { showPicker } from '@/ui/showPicker';
import { TopBar } from '@/ui/TopBar';
import { useBottomFill } from '@/ui/useBottomFill';
import { useTexts } from '@/ui/useTexts';
import { invalidScopeIDs, isScopeAll, toScopeAll } from './aiReplyModel';
import {
  getAiReplyState,
  isAiReplyDirty,
  isDirty,
  loadAiReply,
  removeScopeIDs,
  resetAiReply,
  saveAiReply,
  updateDraft,
  useAiReplyStore,
} from './aiReplyStore';
import { hasPersona } from './personaCard';
import {
  type AiReplyDraft,
  REPLY_LANGUAGE_PATH,
  REPLY_PERSONA_PATH,
  REPLY_PURPOSE_PATH,
  replyScopePath,
} from './replyConfig';
import { characterLabelKey, languageSummaryText } from './replyLabels';
import './replyPages.css';
import { ScopeInvalidNotice, scopeInvalidTitle } from './ScopeNotices';

/** Says how it went; true when it is saved. */
async function save(): Promise<boolean> {
  try {
    // A refused save comes back as an outcome value, while a failed one throws and lands in the
    // catch. Both end in false, so the leave dialog keeps the page open with the draft still
    // there.
    const outcome = await saveAiReply();
    if (outcome === 'scopeEmpty') showToast(t('aiConfig.scopeEmptyError'), 'error');
    if (outcome === 'scopeInvalid') {
      // Read after the await, so the count rests on the draft and the invalid ids that the store
      // holds once the save has been refused, not on what was drawn when the button was tapped.
      // Without a draft the count is 0.
      const state = getAiReplyState();
      const count = state.draft ? invalidScopeIDs(state.draft, state).length : 0;
      showToast(tMobile('uirAiReplyScopeSaveBlocked', { count }), 'error');
    }
    if (outcome === 'ok') showToast(tMobile('uirAdminAiSaved'), 'success');
    return outcome === 'ok';
  } catch (error) {
    console.warn('[ai-reply] save failed', error);
    showToast(tMobile(groupErrorKey(error, 'saveFailed')), 'error');
    return false;
  }
}

/**
 * The count is the length of userList whatever the mode is: with 3 ids listed, n is 3 for an
 * include list and for an exclude list alike.
 */
const scopeText = (draft: AiReplyDraft) =>
  isScopeAll(draft) ? tMobile('uirAdminAiScopeAll') : tMobile('uirAdminAiScopeCount', { n: draft.userList.length });

/**
 * The whole scope is tested before the mode, because mode by itself does not tell "all" apart.
 * Past that test, a mode other than 'include' is shown as 'exclude'.
 */
function pickScope(draft: AiReplyDraft): void {
  const isAll = isScopeAll(draft);
  showPicker<'all' | 'include' | 'exclude'>({
    title: tMobile('uirAdminAiScope'),
    options: [
      { value: 'all', label: tMobile('uirAdminAiScopeAll') },
      { value: 'include', label: tMobile('uirAdminAiScopeOnly') },
      { value: 'exclude', label: tMobile('uirAdminAiScopeExcept') },
    ],
    chosen: isAll ? 'all' : draft.mode === 'include' ? 'include' : 'exclude',
    // Only "all" changes the draft at once. The other two choices just open the page for that
    // list, so somebody who backs out of it has changed nothing by picking here.
    onPick: (choice) => {
      if (choice === 'all') updateDraft(toScopeAll);
      else pushPage(replyScopePath(choice));
    },
  });
}

/** The configuration in one line; its parts break only between each other. */
function Summary({ draft, recent }: { draft: AiReplyDraft; recent: string | null }) {
  // Hides the imported t inside this component; scopeText goes on using tMobile.
  const t = useTexts();
  const { persona, purpose } = draft;
  const name = persona.name.trim();
  // The filter drops what is empty, so the separator never stands beside a gap. The age hangs on
  // the name: with a blank name and recent null, just character, purpose and scope remain. The age
  // is made a string so that the filter judges text rather than a number, where 0 would vanish.
  const parts = [
    name,
    name && String(persona.age),
    t(characterLabelKey(persona.character)),
    t(purposeLabelKey(purpose)),
    scopeText(draft),
    recent && `${t('uirAiReplyRecent')} ${recent}`,
  ].filter((part) => part);
  return (
    <p className="vq-sum vq-num">
      {parts.map((part, index) => (
        <Fragment key={part}>
          {index > 0 && ' · '}
          <span>{part}</span>
        </Fragment>
      ))}
    </p>
  );
}

/**
 * Brings two sources together: the accounts that are owned, and the ids kept in the store as
 * invalid. The notice goes away by itself once removeScopeIDs has taken the listed ids out of the
 * draft.
 */
function InvalidScope({ draft }: { draft: AiReplyDraft }) {
  const t = useTexts();
  const owned = useAiReplyStore((state) => state.owned);
  const refused = useAiReplyStore((state) => state.invalidIDs);
  const userIDs = invalidScopeIDs(draft, { owned, invalidIDs: refused });
  // Names are asked for only as many ids as the title will spell out, while the title still
  // receives the full count.
  const names = useDisplayNames(userIDs.slice(0, listedNameCount(userIDs.length)));
  // This return has to stay below the hooks: React needs the same hooks in the same order on each
  // render, also when the list becomes empty.
  if (userIDs.length === 0) return null;
  const title = scopeInvalidTitle(t, names, userIDs.length, i18n.language);
  return <ScopeInvalidNotice title={title} onRemove={() => removeScopeIDs(userIDs)} />;
}

/**
 * Three results: a name of blanks counts as unset, a persona with a templateID shows its plain
 * name, and one without it gets the name wrapped in the "custom" text.
 */
function usePersonaName({ persona }: AiReplyDraft): string {
  const t = useTexts();
  const name = persona.name.trim();
  if (!name) return t('uirAdminAiUnset');
  return persona.templateID ? name : t('uirAiReplyPersonaCustomNamed', { n: name });
}

function Choices({ draft }: { draft: AiReplyDraft }) {
  const t = useTexts();
  const personaName = usePersonaName(draft);
  // the first set-up begins here
  const isFresh = useAiReplyStore(({ fresh }) => fresh);
  // The attribute is set only when replies are off and this is not the first set-up; undefined
  // leaves it out altogether. With enabled false and fresh true the rows therefore look active, so
  // that a newcomer can fill them in before switching on. The click handlers stay attached in
  // either case.
  return (
    <div className="vq-aidim" data-off={draft.enabled || isFresh ? undefined : 'true'}>
      <ListSection title={t('uirAdminAiPurpose')} inset="text">
        <EntryRow
          label={t('uirAdminAiPurpose')}
          value={t(purposeLabelKey(draft.purpose))}
          onClick={() => pushPage(REPLY_PURPOSE_PATH)}
          testId="reply-purpose"
        />
      </ListSection>
      <ListSection title={t('uirAdminAiPersona')} inset="text" note={t('uirAiReplyLanguageAbilityHint')}>
        <EntryRow
          label={t('uirAdminAiPersona')}
          value={personaName}
          onClick={() => pushPage(REPLY_PERSONA_PATH)}
          testId="reply-persona"
        />
        <EntryRow
          label={t('uirAiReplyLanguage')}
          value={languageSummaryText(t, draft.persona.languageAbility)}
          wholeValue
          onClick={() => pushPage(REPLY_LANGUAGE_PATH)}
          testId="reply-language"
        />
      </ListSection>
      <ListSection title={t('uirAdminAiScope')} inset="text" note={t('uirAdminAiOwnerHint')}>
        <EntryRow
          label={t('uirAdminAiScope')}
          value={scopeText(draft)}
          onClick={() => pickScope(draft)}
          testId="reply-scope"
        />
      </ListSection>
    </div>
  );
}

function Switches({ draft }: { draft: AiReplyDraft }) {
  const t = useTexts();
  // The result doubles as a condition and as the values for the hint text, so without quiet hours
  // the hint is left out. It is also left out while replies are off.
  const quiet = quietHoursText(useAiReplyStore((state) => state.quiet));
  // Turning replies off disables the second switch but its updater leaves proactiveEnabled alone,
  // so the earlier choice shows again when replies are turned back on. Both updaters start from
  // the current draft, not from the one drawn here, which keeps other edits.
  const { enabled, proactiveEnabled } = draft;
  return (
    <ListSection
      inset="text"
      note={
        <span className="vq-ainotes">
          <span>{t('uirAdminAiDisabledHint')}</span>
          <span>{t('uirAdminAiProactiveHint')}</span>
          {enabled && quiet && <span>{t('uirAdminAiDeferredHint', quiet)}</span>}
        </span>
      }
    >
      <SwitchRow
        label={t('uirAdminAiEnable')}
        value={enabled}
        onChange={(value) => updateDraft((current) => ({ ...current, enabled: value }))}
        testId="reply-enabled"
      />
      <SwitchRow
        label={t('uirAdminAiProactiveLabel')}
        value={proactiveEnabled}
        disabled={!enabled}
        onChange={(value) => updateDraft((current) => ({ ...current, proactiveEnabled: value }))}
      />
    </ListSection>
  );
}

function Hub({ draft }: { draft: AiReplyDraft }) {
  const t = useTexts();
  const { fresh, todayReplies, paused } = useAiReplyStore();
  // null and 0 mean different things: null gives no text and drops the part from the summary, 0
  // gives the "none" text, and 4 gives the value text with n = 4.
  const recent =
    todayReplies === null
      ? null
      : todayReplies > 0
        ? t('uirAiReplyRecentValue', { n: todayReplies })
        : t('uirAiReplyRecentNone');
  return (
    <div className="vq-page__pad" data-testid="ai-reply">
      {fresh && <InlineNotice tone="brand" text={t('uirAiReplyPersonaGuide')} />}
      {hasPersona(draft) && <Summary draft={draft} recent={recent} />}
      <Choices draft={draft} />
      <InvalidScope draft={draft} />
      <Switches draft={draft} />
      {paused !== 'none' && <InlineNotice tone="warning" text={t('uirAiReplyPausedHint')} />}
      <ListSection inset="text">
        <EntryRow
          label={t('uirAiReplyRecent')}
          value={recent}
          onClick={() => pushPage(aiActivityPathForKind('private_reply'))}
        />
      </ListSection>
    </div>
  );
}

/**
 * Looks at the navigation state at the moment of the call. An empty stack has no last entry, so
 * the comparison is with undefined and the answer is false.
 */
function isOnTop(): boolean {
  const { tab, stacks } = useNavStore.getState();
  return stacks[tab].at(-1)?.path === AI_REPLY_PATH;
}

/** Asks before unsaved changes are lost; one question at a time. */
function useLeave() {
  const t = useTexts();
  const closePage = useClosePage();
  // A ref rather than state, because it must change at once: a second "back" before the next
  // render has to see that the question is already open.
  const isAsking = useRef(false);
  const ask = () => {
    if (isAsking.current) return;
    isAsking.current = true;
    const dialog = showOverlay({
      layout: 'dialog',
      title: t('uirAdminAiUnsavedTitle'),
      closeLabel: t('cancel'),
      content: <p>{t('uirAdminAiUnsavedBody')}</p>,
      footer: (
        <>
          <Button
            variant="secondary"
            size="lg"
            onClick={() => {
              // The store is reset first, so the edits are given up before the page closes. The
              // page's own cleanup calls the same reset again on unmount.
              dialog.close();
              resetAiReply();
              closePage();
            }}
          >
            {t('uirAdminAiDiscard')}
          </Button>
          <Button
            size="lg"
            onClick={async () => {
              // The dialog goes before the save starts, which leaves the toast and the page in
              // view. Only a true result closes the page; after a refusal or an error the user
              // stays with the draft and can try again.
              dialog.close();
              if (await save()) closePage();
            }}
          >
            {t('uirAdminAiSave')}
          </Button>
        </>
      ),
      // Lowered here and not in the two buttons, so that cancelling also makes the next "back" ask
      // again.
      onGone: () => {
        isAsking.current = false;
      },
    });
  };
  /** false: there is nothing to ask */
  const holdsBack = (): boolean => {
    // While a save is running there is no question, and the caller is free to close the page.
    if (!isAiReplyDirty() || getAiReplyState().saving) return false;
    ask();
    return true;
  };
  // The effect below registers its handler once, with an empty dependency list. It reaches the
  // newest holdsBack through this ref; used directly, the function of the first render would stay
  // in place, together with its texts.
  const latest = useLatest(holdsBack);
  // even while a page is still sliding away over this one, or a quick second "back" would lose everything
  useEffect(() => registerBackHandler(BACK_PRIORITY.route + 1, () => isOnTop() && latest.current()), []);
  return holdsBack;
}

/** How the AI answers in the operator's name. */
export default function AiReplyPage() {
  const t = useTexts();
  const { status, permissionDenied, draft, base, saving } = useAiReplyStore();
  // State instead of a ref, since the scrolling element appears only once the content is drawn.
  // Setting it causes another render, in which useBottomFill receives the element.
  const [scroller, setScroller] = useState<HTMLElement | null>(null);
  // Worked out from the rendered base and draft, so the save button and the reload hold follow
  // each edit.
  const hasChanges = isDirty({ base, draft });
  const closePage = useClosePage();
  const holdsBack = useLeave();
  useBottomFill(scroller, 'cards');
  useReloadHold(hasChanges);
  useEffect(() => {
    void loadAiReply();
    // Returned as the cleanup, so it runs on unmount. The subpages work on the same store, which
    // means their draft goes with it.
    return resetAiReply;
  }, []);
  // Status 'data' without a draft is passed on as 'loading', so the skeleton stays up instead of
  // an empty page. The retry button calls the same load as the mount.
  return (
    <>
      <TopBar
        back
        onBack={() => {
          // A true result means the dialog has taken over and will close the page itself if need
          // be; closing here as well would lose the edits before the answer.
          if (!holdsBack()) closePage();
        }}
        title={t('uirAiOpsAiReply')}
        action={{ label: t('save'), disabled: !hasChanges, loading: saving, onClick: () => void save() }}
      />
      <AsyncView
        fill
        slot="ai-reply"
        status={status === 'data' && !draft ? 'loading' : status}
        skeleton={<SkeletonList variant="setting" count={6} card />}
        errorTitleKey={permissionDenied ? 'uirAdminNoPermission' : 'uirAdminLoadFailed'}
        errorDescriptionKey=""
        onRetry={() => void loadAiReply()}
      >
        <main className="vq-scroll" ref={setScroller}>
          {draft && <Hub draft={draft} />}
        </main>
      </AsyncView>
    </>
  );
}
