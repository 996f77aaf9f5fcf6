import { fieldsOf } from '@/base/records';

const TEXT_ELEMENTS = ['textElem', 'atTextElem', 'quoteElem', 'fileElem'];

function textsOf(element: unknown): string[] {
  const { content, text, fileName, quoteMessage } = fieldsOf(element);
  const quoted = fieldsOf(quoteMessage);
  return [
    ...[content, text, fileName].filter((value) => typeof value === 'string'),
    ...TEXT_ELEMENTS.flatMap((name) => (quoted[name] ? textsOf(quoted[name]) : [])),
  ];
}

/**
 * Whether a person reads these words in a stored message. Its `content` is JSON, with names and addresses as well;
 * upper and lower case are equal in every alphabet, which LIKE knows of the Latin one only.
 */
export function showsWords(content: string, words: string): boolean {
  const wanted = words.toLowerCase();
  const stored = content.toLowerCase();
  if (!content.startsWith('{')) return stored.includes(wanted);
  // Most messages end here, without being parsed.
  if (!stored.includes(JSON.stringify(wanted).slice(1, -1))) return false;
  try {
    return textsOf(JSON.parse(content)).some((text) => text.toLowerCase().includes(wanted));
  } catch {
    return false;
  }
}
