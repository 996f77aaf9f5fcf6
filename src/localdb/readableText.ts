import { fieldsOf, type JsonRecord, parseRecord } from '@/base/records';
import { foldForSearch } from '@/format/searchFold';

const TEXT_ELEMENTS = ['textElem', 'atTextElem', 'quoteElem', 'fileElem'];

const ownTextsOf = ({ content, text, fileName }: JsonRecord) =>
  [content, text, fileName].filter((value) => typeof value === 'string');

/** Those of the message itself and, in an answer, of the one that it quotes. */
function textsOf(element: JsonRecord): string[] {
  const quoted = fieldsOf(element.quoteMessage);
  return [element, ...TEXT_ELEMENTS.map((name) => fieldsOf(quoted[name]))].flatMap(ownTextsOf);
}

/**
 * What a person reads in a stored message, folded; null for nothing. Its `content` is JSON, with names and addresses
 * as well; the words under a picture stand in its `ex`.
 */
export function readableWords(content: string, pictureEx: string): string | null {
  const element = content.startsWith('{') ? parseRecord(content) : undefined;
  const texts = element ? textsOf(element) : [content];
  const caption = pictureEx ? parseRecord(pictureEx)?.caption : '';
  if (typeof caption === 'string') texts.push(caption);
  return foldForSearch(texts.filter(Boolean).join('\n')) || null;
}
