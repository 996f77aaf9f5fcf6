import packages from 'virtual:open-source-packages';
import { openSourceNotices } from './openSourceNotices';
import { privacyPolicy } from './privacyPolicy';
import { termsOfService } from './termsOfService';

export const LEGAL_DOCUMENTS = { privacy: privacyPolicy, terms: termsOfService, licenses: openSourceNotices };

export type LegalKind = keyof typeof LEGAL_DOCUMENTS;

/** Calendar days; the notices have none. */
export const LEGAL_UPDATED_DATES: Partial<Record<LegalKind, string>> = { privacy: '2026-10-20', terms: '2026-10-20' };

/** The published packages that the app is built from, by name. */
export const OPEN_SOURCE_PACKAGES = packages;
