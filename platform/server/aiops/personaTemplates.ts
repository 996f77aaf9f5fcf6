/*
 * Manages the reply personas an operator can choose from. Built-in ones come from code and cannot
 * be changed here; the operator's own are rows of personaTemplates whose texts are stored as JSON.
 * Each statement on that table names the userID, which keeps operators out of each other's rows.
 * Deleting also reaches into the reply configuration, which refers to a template by its ID.
 */
import { newID } from '@platform/server/account/secrets';
import type { Db } from '@platform/server/database';
import { badRequest, notAllowed } from '@platform/server/http/refusal';
import type { ReplyPersonaTemplate } from '@/aiops/reply/replyConfig';
import { BUILT_IN_PERSONAS } from './builtInPersonas';
import { aiSettingsOf, storeReplyConfig } from './operators';

/**
 * Counts the operator's own templates, not the built-in ones.
 */
const TEMPLATES_MAX = 100;

type Lang = 'zh' | 'en';
/**
 * What goes into the JSON. The ID has its own column, and the owner is filled in on reading.
 */
type TemplateTexts = Omit<ReplyPersonaTemplate, 'templateID' | 'owner'>;

interface TemplateRow {
  templateID: string;
  template: string;
}

/** The built-in ones in the reader's language, then the operator's own. */
export function templatesFor(db: Db, userID: string, lang: Lang): ReplyPersonaTemplate[] {
  // rowid settles the order of templates created in the same millisecond.
  const rows = db.all<TemplateRow>(
    'select templateID, template from personaTemplates where userID = ? order by createdAt, rowid',
    userID,
  );
  // The ID and the owner come after the spread texts, so that keys of the same name in the JSON
  // cannot replace them.
  return [
    ...BUILT_IN_PERSONAS[lang],
    ...rows.map(({ templateID, template }) => ({
      ...(JSON.parse(template) as TemplateTexts),
      templateID,
      owner: 'self',
    })),
  ];
}

export function addTemplate(db: Db, userID: string, lang: Lang, texts: TemplateTexts): string {
  const template = JSON.stringify(texts);
  const own = db.all<TemplateRow>('select templateID, template from personaTemplates where userID = ?', userID);
  // a repeat of a request whose answer was lost
  const same = own.find((row) => row.template === template);
  // Comes before the limit, so that a repeat of the hundredth request still gets its ID. The JSON
  // is compared as text, so the same texts with their keys in another order count as new.
  if (same) return same.templateID;
  if (own.length >= TEMPLATES_MAX) throw badRequest('Enough personas');
  const templateID = newID();
  db.run(
    'insert into personaTemplates (templateID, userID, lang, template, createdAt) values (?, ?, ?, ?, ?)',
    templateID,
    userID,
    lang,
    template,
    Date.now(),
  );
  return templateID;
}

export function updateTemplate(db: Db, userID: string, templateID: string, texts: TemplateTexts): void {
  const { changes } = db.run(
    'update personaTemplates set template = ? where templateID = ? and userID = ?',
    JSON.stringify(texts),
    templateID,
    userID,
  );
  // An unknown ID and somebody else's template end in the same refusal.
  if (changes === 0) throw notAllowed('Not a persona of yours');
}

/** A configuration that was made with it keeps its texts. */
export function deleteTemplate(db: Db, userID: string, templateID: string): void {
  db.transact(() => {
    db.run('delete from personaTemplates where templateID = ? and userID = ?', templateID, userID);
    const { replyConfig } = aiSettingsOf(db, userID);
    if (replyConfig?.personaTemplateID === templateID) {
      // storeReplyConfig replaces the whole configuration, so the rest must be passed along; only
      // the reference is emptied.
      storeReplyConfig(db, userID, { ...replyConfig, personaTemplateID: '' });
    }
  });
}
