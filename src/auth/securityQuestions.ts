import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { MOBILE_NS } from '@/i18n/i18n';
import { useUserStore } from '@/store/useUserStore';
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

export const useHasBoundPhone = () => useUserStore(({ selfInfo }) => Boolean(selfInfo.phoneNumber));
