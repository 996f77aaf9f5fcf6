/*
 * Keeps the one issue last pointed out in a security form whose values belong to the caller.
 * showIssue looks for an issue and leads the person to it, while edit passes changes up and
 * withdraws the issue once its own field is touched.
 */
import { type RefObject, useRef, useState } from 'react';
import type { TextFieldHandle } from '@/ui/TextField';
import { isValidPhone, type SecurityField, type SecurityForm, securitySetupIssue } from './accountRules';

interface SecurityIssueOptions {
  form: SecurityForm;
  needPhone?: boolean;
  answerField: RefObject<TextFieldHandle | null>;
  /** of the question, which cannot be focused */
  questionBandId: string;
  onChange: (fields: Partial<SecurityForm>) => void;
}

/** What is wrong in a form of phone number, question and answer, and the way to it. */
export function useSecurityIssue({ form, needPhone, answerField, questionBandId, onChange }: SecurityIssueOptions) {
  // Set only by showIssue. A malformed phone number is flagged without it while typing, but an
  // empty one is not wrong until showIssue says so.
  const [issue, setIssue] = useState<SecurityField>();
  const phoneField = useRef<TextFieldHandle>(null);
  const { areaCode, phoneNumber } = form;
  return {
    issue,
    isPhoneWrong: issue === 'phone' || (phoneNumber !== '' && !isValidPhone(areaCode, phoneNumber)),
    phoneField,
    edit(field: SecurityField, fields: Partial<SecurityForm>) {
      onChange(fields);
      if (issue === field) setIssue(undefined);
    },
    showIssue() {
      // The fresh result is used for the focus, since the state set here is not readable before
      // the next render.
      const found = securitySetupIssue(form, needPhone);
      setIssue(found);
      if (found === 'phone') phoneField.current?.focus();
      else if (found === 'answer') answerField.current?.focus();
      else document.getElementById(questionBandId)?.scrollIntoView({ block: 'nearest' });
    },
  };
}
