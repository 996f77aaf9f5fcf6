import { fieldsOf, type JsonRecord, parseRecord } from '@/base/records';
import { foldForSearch } from '@/format/searchFold';

const TEXT_ELEMENTS = ['textElem', 'atTextElem', 'quoteElem', 'fileElem'];

const ownTextsOf = ({ content, text, fileName }: JsonRecord) =>
  [content, text, fileName].filter((value) => typeof value === 'string');

const textElementsOf = (message: JsonRecord) => TEXT_ELEMENTS.map((name) => fieldsOf(message[name]));

/** Those of the message itself and, in an answer, of the one that it quotes. */
const textsOf = (element: JsonRecord): string[] =>
  [element, ...textElementsOf(fieldsOf(element.quoteMessage))].flatMap(ownTextsOf);

/** What somebody has saved for himself lies whole in a message of another kind. */
const savedMessageOf = ({ data }: JsonRecord): JsonRecord =>
  typeof data === 'string' && data.includes('"originalMsg"') ? fieldsOf(parseRecord(data)?.originalMsg) : {};

/**
 * What a person reads in a stored message, folded; null for nothing. Its `content` is JSON, with names and addresses
 * as well; the words under a picture stand in its `ex`.
 */
export function readableWords(content: string, pictureEx: string): string | null {
  const element = content.startsWith('{') ? parseRecord(content) : undefined;
  const saved = element ? savedMessageOf(element) : {};
  const texts = element ? [element, ...textElementsOf(saved)].flatMap(textsOf) : [content];
  const caption = parseRecord(pictureEx || (saved.pictureElem && saved.ex))?.caption;
  if (typeof caption === 'string') texts.push(caption);
  return foldForSearch(texts.filter(Boolean).join('\n')) || null;
}
