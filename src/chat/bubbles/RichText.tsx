import { findLinks, withHttpsScheme } from '@/format/findLinks';
import { countGraphemes, truncateGraphemes } from '@/format/graphemes';
import { NAME_MAX, TEXT_MAX } from '@/format/text';
import type { AtUserInfo, ImMessage } from '@/im/types';
import { FoldedText } from '@/ui/FoldedText';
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

/** So many different names are looked for in one text. */
const MENTIONED_MAX = 100;

/** "@name" of everybody whom the text names. Of two names that fit, the longer one is meant. */
function mentionsIn(text: string, names: readonly string[]): string[] {
  const tokens = names.filter((name) => name !== '' && name.length <= NAME_MAX).map((name) => `@${name}`);
  const found = [...new Set(tokens)].filter((token) => text.includes(token));
  return found.sort((a, b) => b.length - a.length).slice(0, MENTIONED_MAX);
}

function splitMentions(text: string, mentions: readonly string[]): TextSegment[] {
  const segments: TextSegment[] = [];
  let end = 0;
  for (let at = text.indexOf('@'); at >= 0; at = text.indexOf('@', Math.max(at + 1, end))) {
    const mention = mentions.find((token) => text.startsWith(token, at));
    if (!mention) continue;
    if (at > end) segments.push({ kind: 'text', text: text.slice(end, at) });
    segments.push({ kind: 'mention', text: mention });
    end = at + mention.length;
  }
  if (end < text.length) segments.push({ kind: 'text', text: text.slice(end) });
  return segments;
}

export function splitTextSegments(text: string, names: readonly string[]): TextSegment[] {
  const segments = splitTextLinks(text);
  const mentions = mentionsIn(text, names);
  if (mentions.length === 0) return segments;
  return segments.flatMap((segment) => (segment.kind === 'text' ? splitMentions(segment.text, mentions) : segment));
}

interface MessageTextProps {
  text: string;
  mentions?: readonly string[];
}

function RichText({ text, mentions = [] }: MessageTextProps) {
  return splitTextSegments(truncateGraphemes(text, TEXT_MAX, 'codepoint'), mentions).map((segment, index) => {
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

/** Whoever reads a chat gets to what stands above the longest text. */
const LINES_MAX = 20;
const SHORTEST_LINE = 16;

/** Whether it is worth measuring: most texts are short. */
const mayBeLong = (text: string): boolean =>
  text.length > LINES_MAX * SHORTEST_LINE || text.split('\n', LINES_MAX + 1).length > LINES_MAX;

/** A message's text, or a picture's, with its links and mentions. */
export function MessageText(props: MessageTextProps) {
  // An edited one is drawn anew: the browser's translation takes its pieces out of React's hands.
  const text = (
    <span key={props.text}>
      <RichText {...props} />
    </span>
  );
  if (mayBeLong(props.text)) {
    return (
      <FoldedText lines={LINES_MAX} className="vq-msgtext" vqRole="message-fulltext">
        {text}
      </FoldedText>
    );
  }
  return (
    <span className="vq-msgtext" dir="auto">
      {text}
    </span>
  );
}
