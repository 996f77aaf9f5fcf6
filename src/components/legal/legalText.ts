/*
 * Brings the stored documents into the one shape that the view can draw. `getLegalDocument` picks
 * language and date and turns the intro into a first section; `buildLicensesSections` makes a
 * further section from the packages. Both return `LegalSection` arrays, so a caller can simply
 * join them.
 */
import { LEGAL_DOCUMENTS, LEGAL_UPDATED_DATES, type LegalKind, OPEN_SOURCE_PACKAGES } from './legalDocuments';

/**
 * A string is a paragraph, an object a list; the view tells them apart with `typeof`.
 */
export type LegalBlock = string | { ordered?: boolean; list: string[] };

export interface LegalSection {
  heading?: string;
  blocks: LegalBlock[];
}

interface DisplayedDocument {
  sections: LegalSection[];
  /** start of the day of the last change, in local time */
  updatedMs?: number;
}

/**
 * The paragraph arrays are handed on without a copy, so callers must not change them: they belong
 * to the shared documents.
 */
export function getLegalDocument(kind: LegalKind, language?: string): DisplayedDocument {
  // Looks only at the start of the tag, in any case: 'ZH-Hant-HK' gives 'zh', while 'fr' and
  // undefined give 'en'.
  const { intro, sections } = LEGAL_DOCUMENTS[kind][/^zh/i.test(language ?? '') ? 'zh' : 'en'];
  const updated = LEGAL_UPDATED_DATES[kind];
  // The intro has no heading of its own. `T00:00` without an offset makes the date local midnight;
  // a bare '2026-10-20' would be read as UTC and show the day before west of Greenwich.
  return {
    sections: [{ blocks: [intro] }, ...sections.map(({ heading, paragraphs }) => ({ heading, blocks: paragraphs }))],
    updatedMs: updated ? new Date(`${updated}T00:00`).getTime() : undefined,
  };
}

interface PackageListTexts {
  title: string;
  intro: string;
  /**
   * Gets the names joined by commas, and is called only when there is at least one.
   */
  lgplNote: (names: string) => string;
}

/** One more section of the notices, with a line for every package. */
export function buildLicensesSections(texts: PackageListTexts, packages = OPEN_SOURCE_PACKAGES): LegalSection[] {
  // Finds LGPL anywhere in the license text, so 'LGPL-3.0' counts. With heic-to (LGPL-3.0) and
  // react (MIT) the note names heic-to alone, while the list has a line for both, in the order
  // given.
  const lgplNames = packages.filter(({ license }) => /LGPL/i.test(license)).map(({ name }) => name);
  const list = packages.map(({ name, version, license }) => `${name} ${version} — ${license}`);
  return [
    {
      heading: texts.title,
      blocks: [texts.intro, ...(lgplNames.length > 0 ? [texts.lgplNote(lgplNames.join(', '))] : []), { list }],
    },
  ];
}
