import { findLinks, withHttpsScheme } from '@/format/findLinks';
import { countGraphemes } from '@/format/graphemes';
import type { AtUserInfo, ImMessage } from '@/im/types';
import './richText.css';

type TextSegment =
  { kind: 'text' | 'mention'; text: string } | { kind: 'link'; text: string; href: string; linkType: 'email' | 'url' };

/** This many emoji alone are drawn large. */
const BIG_EMOJI_MAX = 3;
const EMOJI_ONLY_RE =
  /^(?=.*[\p{Extended_Pictographic}\p{Regional_Indicator}])(?:\p{Extended_Pictographic}|\p{Emoji_Modifier}|\p{Regional_Indicator}|\u200D|\uFE0F|\u20E3)+$/u;

/** A message inside another one was written by a peer: what should be a text may be anything. */
const isText = (value: unknown): value is string => typeof value === 'string';

export const messageTextOf = ({ textElem, atTextElem, quoteElem }: ImMessage): string =>
  [textElem?.content, atTextElem?.text, quoteElem?.text].find(isText) ?? '';

/** The names that a text mentions as "@name". */
export const mentionNamesOf = ({ atTextElem }: ImMessage): string[] =>
  Array.isArray(atTextElem?.atUsersInfo)
    ? atTextElem.atUsersInfo.map((user?: Partial<AtUserInfo>) => user?.groupNickname).filter(isText)
    : [];

export const isEditedMessage = ({ ex }: ImMessage): boolean => isText(ex) && ex.includes('"edited":true');

export function isBigEmojiText(text: string): boolean {
  // no three emoji are longer than this
  if (text.length > 120) return false;
  const emoji = text.replace(/\s/g, '');
  return EMOJI_ONLY_RE.test(emoji) && countGraphemes(emoji) <= BIG_EMOJI_MAX;
}

function splitTextLinks(text: string): TextSegment[] {
  const segments: TextSegment[] = [];
  let end = 0;
  for (const link of findLinks(text)) {
    if (link.start > end) segments.push({ kind: 'text', text: text.slice(end, link.start) });
    const href = link.type === 'email' ? `mailto:${link.text}` : withHttpsScheme(link.text);
    segments.push({ kind: 'link', text: link.text, href, linkType: link.type });
    end = link.end;
  }
  if (end < text.length) segments.push({ kind: 'text', text: text.slice(end) });
  return segments;
}

const escapeForRegExp = (text: string) => text.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&');

/** Of two names that fit, the longer one is meant. */
function mentionPattern(names: readonly string[]): RegExp | undefined {
  const tokens = [...new Set(names.filter(Boolean))].sort((a, b) => b.length - a.length);
  return tokens.length > 0 ? new RegExp(`(@(?:${tokens.map(escapeForRegExp).join('|')}))`) : undefined;
}

export function splitTextSegments(text: string, names: readonly string[]): TextSegment[] {
  const segments = splitTextLinks(text);
  const pattern = mentionPattern(names);
  if (!pattern) return segments;
  return segments.flatMap((segment) =>
    segment.kind === 'text'
      ? segment.text
          .split(pattern)
          .map((part, index): TextSegment => ({ kind: index % 2 ? 'mention' : 'text', text: part }))
          .filter((part) => part.text !== '')
      : segment,
  );
}

/** A message's text with its links and mentions. */
export function RichText({ text, mentions = [] }: { text: string; mentions?: readonly string[] }) {
  return splitTextSegments(text, mentions).map((segment, index) => {
    const key = `${index}`;
    if (segment.kind === 'link') {
      return (
        <a
          key={key}
          className="vq-link"
          href={segment.href}
          target="_blank"
          rel="noopener noreferrer"
          draggable={false}
          onClick={(event) => event.stopPropagation()}
          onContextMenu={(event) => event.preventDefault()}
        >
          {segment.text}
        </a>
      );
    }
    if (segment.kind === 'text') return segment.text;
    return (
      <span key={key} className="vq-mention" data-vq-role="mention">
        {segment.text}
      </span>
    );
  });
}
