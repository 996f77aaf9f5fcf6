import { Refusal } from '@platform/server/http/refusal';
import { isPhoneNumber, nationalNumber } from '@/format/phone';

export const isAccountName = (text: string) => /^[A-Za-z0-9]{4,20}$/.test(text);

/** The number in the form in which it is stored. */
export function requirePhone(areaCode: string, phoneNumber: string): string {
  if (!/^\+\d{1,4}$/.test(areaCode) || !isPhoneNumber(areaCode, phoneNumber)) {
    throw new Refusal(20016, 'Malformed phone number');
  }
  return nationalNumber(areaCode, phoneNumber);
}
