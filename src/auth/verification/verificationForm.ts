import { codePointCount } from '@/format/graphemes';

export const ORG_TYPES = ['company', 'individual_business', 'overseas'] as const;
export type OrgType = (typeof ORG_TYPES)[number];

export const ORG_TYPE_LABEL_KEYS: Record<OrgType, string> = {
  company: 'uirVerificationTypeCompany',
  individual_business: 'uirVerificationTypeIndividual',
  overseas: 'uirVerificationTypeOverseas',
};

export interface VerificationForm {
  orgType: OrgType;
  orgName: string;
  creditCode: string;
  legalName: string;
  contactName: string;
  contactPhone: string;
  licenseFileID: string;
  letterFileID: string;
  note: string;
}

/** What is known of an application later: its pictures are seen by the reviewer only. */
export type ApplicationFacts = Omit<VerificationForm, 'licenseFileID' | 'letterFileID'>;

export const EMPTY_VERIFICATION_FORM: VerificationForm = {
  orgType: 'company',
  orgName: '',
  creditCode: '',
  legalName: '',
  contactName: '',
  contactPhone: '',
  licenseFileID: '',
  letterFileID: '',
  note: '',
};

/** in code points */
export const VERIFICATION_FIELD_LIMITS = {
  orgName: 64,
  creditCode: 18,
  regNumber: 32,
  legalName: 32,
  contactName: 32,
  contactPhone: 20,
  note: 200,
};

/** An overseas firm has a registration number instead. */
export const usesCreditCode = (orgType: OrgType): boolean => orgType !== 'overseas';

export const CREDIT_CODE = /^[0-9A-HJ-NP-RTUWXY]{18}$/;
export const CONTACT_PHONE = /^(1[3-9]\d{9}|\+[1-9]\d{6,14})$/;

const plainPhone = (phone: string) => phone.replace(/[\s-]/g, '');
const codeOf = ({ creditCode, orgType }: Pick<VerificationForm, 'creditCode' | 'orgType'>) =>
  usesCreditCode(orgType) ? creditCode.trim().toUpperCase() : creditCode.trim();

/** The text key of what is wrong with a code; an empty one is only missing. */
export function creditCodeError(creditCode: string, orgType: OrgType): string | undefined {
  const code = codeOf({ creditCode, orgType });
  if (!code) return undefined;
  if (usesCreditCode(orgType)) return CREDIT_CODE.test(code) ? undefined : 'uirVerificationErrorCreditCode';
  return codePointCount(code) > VERIFICATION_FIELD_LIMITS.regNumber ? 'uirVerificationErrorRegNumber' : undefined;
}

/** A mobile number of mainland China with a digit too few or too many. */
const MISTYPED_MOBILE = /^1[3-9]\d{8,10}$/;

export function contactPhoneError(phone: string): string | undefined {
  const plain = plainPhone(phone);
  if (plain === '' || CONTACT_PHONE.test(plain)) return undefined;
  const lacksCode = CONTACT_PHONE.test(`+${plain}`) && !MISTYPED_MOBILE.test(plain);
  return lacksCode ? 'verif.phoneWithoutCode' : 'uirVerificationErrorContactPhone';
}

const isFilled = (text: string, max: number) => text.trim() !== '' && codePointCount(text.trim()) <= max;

export function isVerificationFormComplete(form: VerificationForm): boolean {
  const limits = VERIFICATION_FIELD_LIMITS;
  return (
    isFilled(form.orgName, limits.orgName) &&
    form.creditCode.trim() !== '' &&
    !creditCodeError(form.creditCode, form.orgType) &&
    isFilled(form.legalName, limits.legalName) &&
    isFilled(form.contactName, limits.contactName) &&
    plainPhone(form.contactPhone) !== '' &&
    !contactPhoneError(form.contactPhone) &&
    codePointCount(form.note.trim()) <= limits.note &&
    form.licenseFileID !== '' &&
    (form.orgType !== 'company' || form.letterFileID !== '')
  );
}

export const buildApplicationBody = (form: VerificationForm) => ({
  orgType: form.orgType,
  orgName: form.orgName.trim(),
  creditCode: codeOf(form),
  legalName: form.legalName.trim(),
  contactName: form.contactName.trim(),
  contactPhone: plainPhone(form.contactPhone),
  licenseFileID: form.licenseFileID,
  ...(form.letterFileID && { letterFileID: form.letterFileID }),
  note: form.note.trim(),
});
