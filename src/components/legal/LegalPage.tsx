/*
 * Shows one legal document as a full page, chosen by the `kind` parameter of the route. The
 * parameter is free text, so it is checked against the known kinds first; the title, the
 * `data-kind` attribute and the article then all use the checked value and can't disagree.
 */
import { useTranslation } from 'react-i18next';
import { MOBILE_NS } from '@/i18n/i18n';
import { useRouteParams } from '@/mobile/shell/frame/pageContext';
import { TopBar } from '@/ui/TopBar';
import { LegalArticle } from './LegalArticle';
import type { LegalKind } from './legalDocuments';

/**
 * Typed over all of `LegalKind`, so a new document without a title fails to compile. The keys also
 * serve as the list of valid kinds below.
 */
const TITLE_KEYS: Record<LegalKind, string> = {
  privacy: 'uirAboutPrivacyPolicy',
  terms: 'uirAboutServiceTerms',
  licenses: 'uirAboutOpenSourceLicenses',
};

/**
 * `Object.hasOwn` rather than `in`: a route such as `constructor` would be found on the prototype
 * and pass as a kind.
 */
const isLegalKind = (kind: string): kind is LegalKind => Object.hasOwn(TITLE_KEYS, kind);

export default function LegalPage() {
  const { t } = useTranslation(MOBILE_NS);
  const route = useRouteParams();
  // A missing or unknown kind shows the privacy policy instead of an empty page.
  const kind = isLegalKind(route.kind) ? route.kind : 'privacy';
  return (
    <>
      <TopBar back title={t(TITLE_KEYS[kind])} />
      <main className="vq-scroll" data-vq-role="legal-page" data-kind={kind}>
        <div className="vq-page__pad">
          <LegalArticle kind={kind} />
        </div>
      </main>
    </>
  );
}
