import { useTranslation } from 'react-i18next';
import { MOBILE_NS } from '@/i18n/i18n';

/** Finds a text by its key in either pack: the kit is handed keys of both. */
export const useTexts = () => useTranslation([MOBILE_NS, 'translation'], { nsMode: 'fallback' }).t;
