import { legalContact, legalOperator } from '@/base/config';

/** Who stands behind the service, as the documents name them, and how to reach them. */
export const OPERATOR = {
  en: {
    name: legalOperator || 'the operator of this service',
    contact: legalContact
      ? `Write to us at ${legalContact}.`
      : 'Write to us through the person or organization that gave you your invitation code.',
  },
  zh: {
    name: legalOperator || '本服务的运营方',
    contact: legalContact ? `请通过 ${legalContact} 联系我们。` : '请通过向你提供邀请码的个人或机构联系我们。',
  },
};
