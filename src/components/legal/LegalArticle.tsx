/*
 * Turns a document kind into the finished article. The i18n instance supplies the language,
 * `getLegalDocument` picks the text and date for it, and `LegalDocumentView` draws the result. For
 * `licenses` the package section is built here, because its title, intro and LGPL note are
 * translated texts while the document itself is stored whole in each language.
 */
import { useTranslation } from 'react-i18next';
import { formatDate } from '@/format/time';
import { MOBILE_NS } from '@/i18n/i18n';
import { LegalDocumentView } from './LegalDocumentView';
import type { LegalKind } from './legalDocuments';
import { buildLicensesSections, getLegalDocument } from './legalText';

/** A legal document in the language of the app; the notices end with the list of packages. */
export function LegalArticle({ kind }: { kind: LegalKind }) {
  const { t, i18n } = useTranslation(MOBILE_NS);
  // `resolvedLanguage` is the language whose texts i18next really found, so the article matches
  // the labels around it; before one is resolved, the requested language stands in.
  const language = i18n.resolvedLanguage ?? i18n.language;
  const { sections, updatedMs } = getLegalDocument(kind, language);
  const packageList =
    kind === 'licenses'
      ? buildLicensesSections({
          title: t('settingsAbout.licenseListTitle'),
          intro: t('settingsAbout.licenseListIntro'),
          lgplNote: (names) => t('settingsAbout.lgplNote', { names }),
        })
      : [];
  // The package section has to stay last: the notices speak of a list "below". Without a date no
  // label is passed, and the view leaves the line out.
  return (
    <LegalDocumentView
      sections={[...sections, ...packageList]}
      updatedLabel={
        updatedMs === undefined
          ? undefined
          : t('uirLegalLastUpdated', { v1: formatDate(updatedMs, { locale: language }) })
      }
    />
  );
}
