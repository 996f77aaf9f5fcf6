import { useEffect, useRef, useState } from 'react';
import { isUnanswered, readErrCode } from '@/api/errorText';
import { useLatest } from '@/base/useLatest';
import { useUnsaved } from '@/components/useUnsaved';
import { diagLog } from '@/diagnostics/diagLog';
import { DEFAULT_COUNTRY_CODE } from '@/format/phone';
import { tMobile } from '@/i18n/i18n';
import { NAME_ERROR_KEYS } from '@/store/groupErrors';
import { showToast } from '@/ui/feedback';
import { useExclusive } from '@/ui/useExclusive';
import { isUsernameAvailable, type Registration, registerAccount } from './accountApi';
import { accountErrorKey, errorField, failureName } from './accountErrors';
import {
  clearRegistering,
  forgetRegisterForm,
  keepRegisterForm,
  markRegistering,
  readRegisterForm,
  readRegistering,
  saveLastLoginAccount,
} from './accountMemory';
import { isValidUsername } from './accountRules';
import { offerLogin, popAuthStep, resetAuthFlow, setAuthAccount } from './authFlow';
import {
  type AccountStatus,
  canSubmitRegister,
  type RegisterField,
  type RegisterForm,
  type RegisterIssue,
  registerBands,
  validateRegisterForm,
} from './registerForm';
import { beginFormSignIn, completeSignIn, isCurrentSignIn, settleFormSignIn } from './session';

const USERNAME_CHECK_DELAY_MS = 500;
const NAME_REFUSED = 1001;

const EMPTY_FORM: RegisterForm = {
  account: '',
  accountStatus: 'idle',
  nickname: '',
  areaCode: DEFAULT_COUNTRY_CODE,
  phoneNumber: '',
  password: '',
  password2: '',
  questionID: undefined,
  answer: '',
  inviteCode: '',
  agreed: false,
};

/**
 * An earlier try may have registered this name, and only its reply got lost. It counts as taken then, and is the
 * person's own all the same: who sends the form again is let in.
 */
const isOwnAccount = (account: string) => account !== '' && account === readRegistering();

/** Asks whether the typed name is free; an answer for an older text counts for nothing. */
function useAccountCheck(onStatus: (status: AccountStatus) => void) {
  const sequence = useRef(0);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);

  /** Takes up the text; true when it is worth a question to the server. */
  const begin = (text: string) => {
    clearTimeout(timer.current);
    sequence.current += 1;
    const isValid = isValidUsername(text);
    if (!isValid) onStatus(text.trim() ? 'invalid' : 'idle');
    return isValid;
  };

  /** "idle" when nobody could tell; undefined when the text has changed meanwhile. */
  const check = async (text: string): Promise<AccountStatus | undefined> => {
    if (!begin(text)) return undefined;
    const own = sequence.current;
    onStatus('checking');
    const isAvailable = await isUsernameAvailable(text.trim());
    if (own !== sequence.current) return undefined;
    const mayBeOwn = isOwnAccount(text.trim());
    if (isAvailable && mayBeOwn) clearRegistering();
    const takenStatus = mayBeOwn ? 'own' : 'taken';
    const status = isAvailable === undefined ? 'idle' : isAvailable ? 'available' : takenStatus;
    onStatus(status);
    return status;
  };

  const checkSoon = (text: string) => {
    if (!begin(text)) return;
    onStatus('idle');
    timer.current = setTimeout(() => void check(text), USERNAME_CHECK_DELAY_MS);
  };

  return { check, checkSoon };
}

/** The name is noted before the request: the page may not live to see the answer. */
async function registerNoted(form: Registration) {
  const mayExist = isOwnAccount(form.account);
  markRegistering(form.account);
  try {
    return await registerAccount(form);
  } catch (error) {
    if (isUnanswered(error)) offerLogin(form.account);
    else if (!mayExist) clearRegistering();
    throw error;
  }
}

/** The registration form: what is in it, what is wrong with it, and its one request. */
export function useRegister(focusField: (field: RegisterField) => void) {
  const { run } = useExclusive();
  const [form, setForm] = useState<RegisterForm>(() => ({ ...EMPTY_FORM, ...readRegisterForm() }));
  const [issue, setIssue] = useState<RegisterIssue>();
  const [refused, setRefused] = useState<RegisterIssue>();
  const [generalFailure, setGeneralFailure] = useState('');
  const change = (fields: Partial<RegisterForm>) => setForm((current) => ({ ...current, ...fields }));
  const accountCheck = useAccountCheck((accountStatus) => {
    change({ accountStatus });
    // What was pointed out belongs to the state before.
    setIssue((current) => (current?.field === 'account' ? undefined : current));
  });
  const checkKept = useLatest(() => void accountCheck.check(form.account));
  useEffect(() => checkKept.current(), []);
  useEffect(() => {
    keepRegisterForm(form);
    return forgetRegisterForm;
  }, [form]);
  const { accountStatus: _, areaCode: __, ...typed } = form;
  useUnsaved(Object.values(typed).some(Boolean), popAuthStep);

  /** An edit takes back what was said about the field. */
  const edit = (field: RegisterField, fields: Partial<RegisterForm>) => {
    change(fields);
    if (issue?.field === field) setIssue(undefined);
    if (refused?.field === field) setRefused(undefined);
  };

  /** Nobody could say yet whether the name is free. `isOnlyIssue`: nothing else in the form needs a look. */
  const checkAgain = async (isOnlyIssue: boolean) => {
    const status = await accountCheck.check(form.account);
    if (status === 'idle') setIssue((current) => current ?? { field: 'account', key: 'networkNotStable' });
    if (isOnlyIssue && (status === 'idle' || status === 'taken')) focusField('account');
  };

  const explain = () => {
    const found = validateRegisterForm(form);
    const isUnchecked = form.accountStatus === 'idle' && isValidUsername(form.account);
    const shown = isUnchecked && found?.field === 'account' ? undefined : found;
    if (isUnchecked) void checkAgain(!shown);
    setIssue(shown);
    if (shown) focusField(shown.field);
  };

  const takeRefusal = (error: unknown) => {
    diagLog(`registration refused: ${failureName(error)}`, 'warn');
    // All else was checked before the form went out; which names are taken for the service's, only the server knows.
    const isName = readErrCode(error) === NAME_REFUSED;
    const field = isName ? 'nickname' : errorField(error);
    const key = isName ? NAME_ERROR_KEYS[NAME_REFUSED] : accountErrorKey(error);
    if (!field) return setGeneralFailure(tMobile(key));
    setRefused({ field, key });
    if (field === 'account') change({ accountStatus: isOwnAccount(form.account.trim()) ? 'own' : 'taken' });
    if (field === 'question') change({ questionID: undefined });
    else focusField(field);
  };

  const send = () =>
    run(async () => {
      const generation = beginFormSignIn();
      if (generation === undefined) return;
      setRefused(undefined);
      setGeneralFailure('');
      const account = form.account.trim();
      try {
        const { needSignIn, envelope } = await registerNoted({
          ...form,
          account,
          nickname: form.nickname.trim(),
        });
        // The account exists in any case; a session is taken only by somebody who still waits for it.
        if (!isCurrentSignIn(generation)) return;
        saveLastLoginAccount(account);
        clearRegistering();
        if (needSignIn || !envelope.data) {
          settleFormSignIn(generation, 'signedOut');
          showToast(tMobile('toast.registerSuccessSignIn'), 'success');
          resetAuthFlow({ account });
          return;
        }
        setAuthAccount(account);
        showToast(tMobile('toast.registerSuccess'), 'success');
        completeSignIn(generation, { ...envelope, data: envelope.data });
      } catch (error) {
        if (settleFormSignIn(generation, 'signedOut')) takeRefusal(error);
      }
    });

  return {
    form,
    bands: registerBands(form, issue, refused),
    generalFailure,
    edit,
    editAccount: (account: string) => {
      edit('account', { account });
      accountCheck.checkSoon(account);
    },
    /** what the person has finished typing need not wait */
    checkAccount: () => {
      if (form.accountStatus === 'idle') void accountCheck.check(form.account);
    },
    submit: () => void (canSubmitRegister(form) ? send() : explain()),
  };
}
