import { create } from 'zustand';
import type { VerificationForm } from './verificationForm';

/** What the authorisation letter takes over from the form while that is being filled in. */
type LetterDraft = Pick<VerificationForm, 'orgName' | 'creditCode' | 'contactName' | 'contactPhone'>;

export const useVerificationDraft = create<LetterDraft>()(() => ({
  orgName: '',
  creditCode: '',
  contactName: '',
  contactPhone: '',
}));
export const setVerificationDraft = (draft: LetterDraft): void => useVerificationDraft.setState(draft);
