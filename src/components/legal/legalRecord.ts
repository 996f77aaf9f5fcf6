/** A document as it is written; its headings carry their own numbers. */
export interface LegalDocument {
  intro: string;
  sections: { heading: string; paragraphs: string[] }[];
}

export type DocumentLanguage = 'en' | 'zh';
