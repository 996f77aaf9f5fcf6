const TOP_LEVEL_DOMAINS = `com net org cn io dev app me co info tv cc xyz store shop edu gov tech technology ai run live
  site fun top link online club vip cloud biz mobi name pro work space website wiki blog news today life email chat group
  team agency network systems solutions digital studio design art one ltd inc icu asia pw ws us uk de fr jp kr ru br au
  ca hk tw sg eu ly gg page tools zone host press bio global center company services media social games game music video
  money pay bank finance trade market express`.split(/\s+/);

const URL_CHAR = "[a-z\\d\\-._~:/?#[\\]@!$&'()*+,;=%]";
const LABEL = '[a-z\\d](?:[a-z\\d-]{0,61}[a-z\\d])?';

/** iPhones before 2023 can't look behind: each of these takes the character before the link along. */
const EMAIL = '(?:^|[^a-z\\d._%+-])(?<email>[a-z\\d._%+-]+@(?:[a-z\\d-]+\\.)+[a-z]{2,24})';
const SCHEME_LINK = `(?:^|[^a-z\\d])(?<url>https?://${URL_CHAR}+)`;
const BARE_LINK = `(?:^|[^a-z\\d@._/-])(?<bare>(?:${LABEL}\\.)+(?:${TOP_LEVEL_DOMAINS.join('|')})(?![a-z\\d@-])(?::\\d{1,5}(?!\\d))?(?:[/?#]${URL_CHAR}*)?)`;
const LINK_RE = new RegExp(`${EMAIL}|${SCHEME_LINK}|${BARE_LINK}`, 'gi');

interface LinkItem {
  type: 'email' | 'url';
  start: number;
  end: number;
  text: string;
}

const countOf = (text: string, char: string) => text.split(char).length - 1;

/** Punctuation after a link belongs to the sentence, a bracket without its partner too. */
function trimLinkEnd(link: string): string {
  let end = link.length;
  let looseRound = countOf(link, ')') - countOf(link, '(');
  let looseSquare = countOf(link, ']') - countOf(link, '[');
  for (; end > 0; end -= 1) {
    const last = link.charAt(end - 1);
    if (last === ')' && looseRound > 0) looseRound -= 1;
    else if (last === ']' && looseSquare > 0) looseSquare -= 1;
    else if (!".,;:!?'*".includes(last)) break;
  }
  return link.slice(0, end);
}

/** The links and e-mail addresses of a message, in their order. */
export function findLinks(text: string): LinkItem[] {
  const items: LinkItem[] = [];
  LINK_RE.lastIndex = 0;
  for (let match = LINK_RE.exec(text); match; match = LINK_RE.exec(text)) {
    const { email, url, bare = '' } = match.groups ?? {};
    const link = email ?? url ?? bare;
    const start = match.index + match[0].length - link.length;
    const kept = email ?? trimLinkEnd(link);
    const end = start + kept.length;
    if (!url || /^https?:\/\/[^/?#]/i.test(kept)) {
      items.push({ type: email ? 'email' : 'url', start, end, text: kept });
    }
    // the next link may follow at once: its search begins with the character before it
    LINK_RE.lastIndex = end - 1;
  }
  return items;
}

export const webLinksOf = (text: string): string[] =>
  findLinks(text).flatMap((item) => (item.type === 'url' ? item.text : []));

export const withHttpsScheme = (link: string) => (/^https?:\/\//i.test(link) ? link : `https://${link}`);
