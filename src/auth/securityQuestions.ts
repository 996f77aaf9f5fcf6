import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { MOBILE_NS } from '@/i18n/i18n';
import { usePeopleStore } from '@/store/usePeopleStore';
import { useSelfUserID, useUserStore } from '@/store/useUserStore';
import { loadSecurityQuestions } from './accountApi';
import { DEFAULT_SECURITY_QUESTIONS } from './accountRules';

/** The questions to choose from; one that the app has no words for is left out. */
export function useSecurityQuestionOptions(): { value: number; label: string }[] {
  const { t, i18n } = useTranslation(MOBILE_NS);
  const [questions, setQuestions] = useState(DEFAULT_SECURITY_QUESTIONS);

  useEffect(() => {
    let gone = false;
    void loadSecurityQuestions().then((loaded) => {
      if (!gone) setQuestions(loaded);
    });
    return () => {
      gone = true;
    };
  }, []);

  return questions
    .filter(({ i18nKey }) => i18n.exists(i18nKey, { ns: MOBILE_NS }))
    .map(({ questionID, i18nKey }) => ({ value: questionID, label: t(i18nKey) }));
}

/** What the set-up asks for. */
export const setupBodyKey = (hasPhone: boolean | undefined) =>
  hasPhone ? 'securitySetup.questionOnly' : 'securitySetup.body';

/** Undefined until the server has told the person's own record. */
export function useHasBoundPhone(): boolean | undefined {
  const hasPhone = useUserStore(({ selfInfo }) => Boolean(selfInfo.phoneNumber));
  const userID = useSelfUserID();
  const isKnown = usePeopleStore(({ people }) => Boolean(people[userID]));
  return hasPhone || (isKnown ? false : undefined);
}
