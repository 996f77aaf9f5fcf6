import type { TFunction } from 'i18next';
import { showOverlay } from '@/ui/feedback';

const LEGAL_TITLE_KEYS = { privacy: 'uirAboutPrivacyPolicy', terms: 'uirAboutServiceTerms' };

/** Shows a legal document over the screen that asked for it. */
export function openLegalSheet(kind: keyof typeof LEGAL_TITLE_KEYS, t: TFunction): void {
  showOverlay({ title: t(LEGAL_TITLE_KEYS[kind]), closeLabel: t('uirClose'), narrow: 'full', content: null });
}
