/*
 * Walks somebody through deleting the account: it shows what goes and what stays, loads the
 * precheck, and lets the red button work once the account is eligible, the box is ticked and the
 * device is not held back as new. The button opens a password prompt that sends the request itself
 * and stays in charge of mistakes that can be retried there. Refusals about the device or the
 * requirements come back to the page. Once a request is submitted, the whole page gives way to the
 * submitted view, which receives the function that ends the local session.
 */
import { useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { serverNow } from '@/base/serverClock';
import { formatRoundedDuration } from '@/format/duration';
import { MOBILE_NS, tMobile } from '@/i18n/i18n';
import { useBarColors } from '@/mobile/shell/frame/barColors';
import { BottomBar } from '@/ui/BottomBar';
import { Button } from '@/ui/Button';
import { CheckRow } from '@/ui/CheckRow';
import { showPrompt, showToast } from '@/ui/feedback';
import { InlineNotice } from '@/ui/InlineNotice';
import { TopBar } from '@/ui/TopBar';
import { useExclusive } from '@/ui/useExclusive';
import './accountDeletion.css';
import { type DeletionFailure, type DeletionOutcome, requestAccountDeletion } from './accountDeletion';
import { DeletionRequirements } from './DeletionRequirements';
import { DeletionSubmittedView, type SubmittedProps } from './DeletionSubmittedView';
import { useProtectionCountdown } from './deviceProtection';
import { useKnownProtection } from './deviceTrust';
import { endSessionLocally, forgetUnansweredEnd } from './session';
import { useDeletionPrecheck } from './useDeletionPrecheck';

/**
 * Each entry is the tail of a text key: 'Profile' reads `uirAccountDeletionDeletedProfile`. A new
 * entry therefore needs a text under the full key.
 */
const DELETED_KEYS = ['Profile', 'Relations', 'Moments', 'Conversations', 'Verification'];
const NOTES_KEYS = ['Chats', 'ReRegister'];
const NO_BREAK_SPACE = '\u00a0';

/**
 * Failures that can be answered inside the prompt. 'blocked' and 'fresh' are left out on purpose
 * of the lookup below: without a key they close the prompt and reach `takeFailure`. 'locked'
 * brings its own text.
 */
const PROMPT_FAILURE_KEYS: Partial<Record<DeletionFailure['kind'], string>> = {
  wrongPassword: 'errCodeWrongPassword',
  network: 'networkNotStable',
  other: 'operationFailed',
};

/** Asks for the password until it is the right one; undefined when the person thinks better of it. */
async function confirmDeletion(): Promise<DeletionOutcome | undefined> {
  // Filled from inside `onConfirm`, because the prompt's own answer is used only to tell a cancel
  // from a confirmation.
  let outcome: DeletionOutcome | undefined;
  const answer = await showPrompt({
    title: tMobile('uirAccountDeletionConfirmTitle'),
    body: tMobile('uirAccountDeletionConfirmBody'),
    placeholder: tMobile('uirAccountDeletionConfirmPlaceholder'),
    secure: true,
    autoComplete: 'current-password',
    okText: tMobile('uirAccountDeletionConfirmSubmit'),
    cancelText: tMobile('cancel'),
    danger: true,
    dismissible: false,
    onConfirm: async (password) => {
      const result = await requestAccountDeletion(password);
      // Throwing hands the message to `errorText` below, and `outcome` stays unset for this
      // attempt.
      if (result.kind === 'failed' && result.failure.kind === 'locked') throw new Error(result.failure.text);
      // False for a result that did not fail and undefined for 'blocked' and 'fresh'; in both
      // cases nothing is thrown and the result becomes the outcome.
      const textKey = result.kind === 'failed' && PROMPT_FAILURE_KEYS[result.failure.kind];
      if (textKey) throw new Error(tMobile(textKey));
      outcome = result;
    },
    errorText: (failure) => (failure instanceof Error ? failure.message : undefined),
  });
  return answer === null ? undefined : outcome;
}

function DeletionExplained() {
  const { t } = useTranslation(MOBILE_NS);
  return (
    <>
      <section className="vq-adel__sec">
        <h2 className="vq-adel__head">{t('uirAccountDeletionSectionDeleted')}</h2>
        <ul className="vq-adel__dots">
          {DELETED_KEYS.map((key) => (
            <li key={key}>{t(`uirAccountDeletionDeleted${key}`)}</li>
          ))}
        </ul>
      </section>
      <section className="vq-adel__sec">
        <h2 className="vq-adel__head">{t('uirAccountDeletionSectionRetained')}</h2>
        <p>{t('uirAccountDeletionRetainedFunds')}</p>
      </section>
      <section className="vq-adel__sec">
        <h2 className="vq-adel__head">{t('uirAccountDeletionSectionNotes')}</h2>
        <ul className="vq-adel__dots">
          {NOTES_KEYS.map((key) => (
            <li key={key}>{t(`uirAccountDeletionNotes${key}`)}</li>
          ))}
        </ul>
      </section>
    </>
  );
}

/** Lets somebody leave for good: what goes, what stays, and what has to be settled first. */
export default function SettingsAccountDeletionPage() {
  const { t } = useTranslation(MOBILE_NS);
  // Undefined while the form is shown. Setting it switches the page over for good, as nothing here
  // resets it.
  const [submitted, setSubmitted] = useState<SubmittedProps>();
  const [isAcknowledged, setIsAcknowledged] = useState(false);
  /** refused as a new device, without a word of until when */
  const [isCalledFresh, setIsCalledFresh] = useState(false);
  // The flag turns false as soon as a request is submitted, when the requirements no longer matter
  // to this page.
  const { state, reload } = useDeletionPrecheck(submitted === undefined);
  useKnownProtection();
  // This callback is the only place that clears `isCalledFresh`. Until it runs, a refusal that
  // named no time keeps the button disabled.
  const { protectedNow, text: timeLeft } = useProtectionCountdown(() => setIsCalledFresh(false));
  const { busy, run } = useExclusive();
  // A ref and not state: a second call of `finish` has to see the change at once, without waiting
  // for a render.
  const isEnded = useRef(false);
  useBarColors({ bottom: '--vrel-bg-page' });
  // The function is returned as the effect's cleanup, so it runs when the page goes away and not
  // when it opens.
  useEffect(() => forgetUnansweredEnd, []);

  const result = state.phase === 'ready' ? state.result : undefined;
  const isFresh = protectedNow || isCalledFresh;
  // While the precheck is loading or has failed, `result` is undefined and the comparison with
  // true keeps the button disabled.
  const maySubmit = result?.eligible === true && isAcknowledged && !isFresh;

  // Deals with the two kinds that leave the prompt, 'fresh' and 'blocked'. The others have already
  // been shown inside it.
  const takeFailure = (failure: DeletionFailure) => {
    if (failure.kind === 'fresh') {
      const { allowedAt } = failure;
      // With a time, `requestAccountDeletion` has already passed it to the device protection;
      // without one, this flag is all that holds the button back.
      if (!allowedAt) setIsCalledFresh(true);
      const text = allowedAt
        ? t('accountDeletion.freshDevice', { v1: formatRoundedDuration(allowedAt - serverNow()) })
        : t('errCodeFreshDevice');
      showToast(text, 'error');
    } else if (failure.kind === 'blocked') {
      // The precheck had said yes, but the server has since found an obstacle. Unticking the box
      // makes the person confirm again after seeing the reloaded requirements.
      showToast(t('uirAccountDeletionBlockedChanged'), 'info');
      setIsAcknowledged(false);
      void reload();
    }
  };

  const submit = () => {
    if (!maySubmit) return;
    void run(async () => {
      const outcome = await confirmDeletion();
      if (outcome?.kind === 'failed') takeFailure(outcome.failure);
      // A cancelled prompt, a failure and a session ended elsewhere all stop here; only an
      // accepted request goes on to the submitted view.
      if (outcome?.kind !== 'submitted') return;
      // Called before the view changes, but the function it returns is kept for `finish`, so the
      // person can still read the submitted view first.
      const endSession = endSessionLocally();
      const finish = () => {
        // However often the view calls `finish`, the session end is started once.
        if (isEnded.current) return;
        isEnded.current = true;
        void endSession();
      };
      setSubmitted({ times: outcome.times, finish });
    });
  };

  // Stands after all the hooks, so that their order stays the same when the page switches to the
  // submitted view.
  if (submitted) return <DeletionSubmittedView {...submitted} />;
  // The list has three places from the start. A number of days that is not known yet leaves its
  // place empty, shown as a no-break space, so the line keeps its height and the index keys stay
  // valid.
  const steps = [
    t('uirAccountDeletionProcessSubmit'),
    result?.coolOffDays && t('uirAccountDeletionProcessCoolOff', { days: result.coolOffDays }),
    result?.deadlineDays && t('uirAccountDeletionProcessDeadline', { days: result.deadlineDays }),
  ];
  return (
    <>
      <TopBar back title={t('uirAccountDeletionTitle')} />
      <main className="vq-scroll vq-adel">
        <div>
          <h2 className="vq-adel__title">{t('uirAccountDeletionHeadline')}</h2>
          <p className="vq-adel__lead">{t('uirAccountDeletionIntro')}</p>
        </div>
        {isFresh && (
          <InlineNotice
            tone="info"
            text={protectedNow ? t('accountDeletion.freshDevice', { v1: timeLeft }) : t('errCodeFreshDevice')}
          />
        )}
        <DeletionExplained />
        <section className="vq-adel__sec">
          <h2 className="vq-adel__head">{t('uirAccountDeletionSectionRequirements')}</h2>
          <DeletionRequirements state={state} onRetry={() => void reload()} />
        </section>
        <section className="vq-adel__sec">
          <h2 className="vq-adel__head">{t('uirAccountDeletionSectionProcess')}</h2>
          <ol className="vq-steps">
            {steps.map((step, index) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: the steps keep their places
              <li key={index}>{step || NO_BREAK_SPACE}</li>
            ))}
          </ol>
        </section>
        <CheckRow
          label={t('uirAccountDeletionAcknowledge')}
          checked={isAcknowledged}
          onChange={setIsAcknowledged}
          testId="deletion-acknowledge"
        />
      </main>
      <BottomBar>
        <Button
          variant="danger"
          size="lg"
          block
          disabled={!maySubmit}
          loading={busy}
          onClick={submit}
          testId="deletion-submit"
        >
          {t('uirAccountDeletionSubmit')}
        </Button>
        {/* its room is kept: the button never moves under a finger */}
        <p className="vq-bottombar__note">
          {result?.eligible === false ? t('uirAccountDeletionResolveFirst') : NO_BREAK_SPACE}
        </p>
      </BottomBar>
    </>
  );
}
