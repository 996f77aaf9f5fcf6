import type { TFunction } from 'i18next';
import { type ComponentType, useCallback, useEffect, useState } from 'react';
import { importWithRecovery, loadFailureKey } from '@/diagnostics/staleChunk';
import { completeTexts, MOBILE_NS } from '@/i18n/i18n';
import { AsyncView } from '@/ui/AsyncView';
import { showOverlay } from '@/ui/feedback';

const LEGAL_TITLE_KEYS = { privacy: 'uirAboutPrivacyPolicy', terms: 'uirAboutServiceTerms' };
type SheetKind = keyof typeof LEGAL_TITLE_KEYS;

/** The documents are long: they are loaded when somebody opens one. */
function LegalSheetContent({ kind }: { kind: SheetKind }) {
  const [article, setArticle] = useState<
    { Article: ComponentType<{ kind: SheetKind }> } | { failure: unknown } | 'loading'
  >('loading');
  const load = useCallback(() => {
    setArticle('loading');
    Promise.all([importWithRecovery(() => import('./LegalArticle')), completeTexts()]).then(
      ([{ LegalArticle }]) => setArticle({ Article: LegalArticle }),
      (failure: unknown) => setArticle({ failure }),
    );
  }, []);
  useEffect(load, [load]);
  if (article === 'loading') return <AsyncView status="loading" />;
  if ('Article' in article) return <article.Article kind={kind} />;
  const reasonKey = loadFailureKey(article.failure, 'uirLoadFailedDesc');
  // Some browsers give a script that has failed only to a page that begins anew, and what was typed on this one is lost.
  return <AsyncView status="error" errorDescriptionKey={reasonKey} onRetry={load} onlyByTap />;
}

/** Shows a legal document over the screen that asked for it. */
export function openLegalSheet(kind: SheetKind, t: TFunction): void {
  showOverlay({
    title: t(LEGAL_TITLE_KEYS[kind], { ns: MOBILE_NS }),
    closeLabel: t('uirClose', { ns: MOBILE_NS }),
    narrow: 'full',
    content: <LegalSheetContent kind={kind} />,
  });
}
