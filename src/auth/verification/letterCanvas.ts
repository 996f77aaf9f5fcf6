/** The authorisation letter as a picture that can be printed: A4 at 150 dots an inch. */

export interface Letter {
  title: string;
  to: string;
  paragraphs: string[];
  seal: string;
  date: string;
}

const WIDTH = 1240;
const HEIGHT = 1754;
const MARGIN = 120;
const TITLE_LINE_HEIGHT = 70;
const TITLE_GAP = 60;
const LINE_HEIGHT = 64;
const PARAGRAPH_GAP = 28;
const CLOSING_Y = HEIGHT - MARGIN - 260;
const FONTS = "'Microsoft YaHei', 'PingFang SC', system-ui, sans-serif";

/** Latin letters, digits and the signs that stand beside them without a space. */
const WORD = /[A-Za-z0-9@.,;:'"()\-+/]/;

/** Breaks between Latin words; Chinese text and long runs without spaces break anywhere. */
function wrapLetterLine(measure: (text: string) => number, text: string, maxWidth: number): string[] {
  const lines: string[] = [];
  let line = '';
  for (const char of text) {
    if (!line || measure(line + char) <= maxWidth) {
      line += char;
      continue;
    }
    const space = line.lastIndexOf(' ');
    const isInWord = WORD.test(char) && space >= 0 && WORD.test(line.slice(-1));
    lines.push(isInWord ? line.slice(0, space) : line);
    line = isInWord ? line.slice(space + 1) + char : char.trimStart();
  }
  return line ? [...lines, line] : lines;
}

export async function renderAuthorizationLetter(letter: Letter, isChinese: boolean): Promise<Blob> {
  const canvas = document.createElement('canvas');
  canvas.width = WIDTH;
  canvas.height = HEIGHT;
  const context = canvas.getContext('2d');
  if (!context) throw new Error('canvas ctx null');
  context.fillStyle = '#fff';
  context.fillRect(0, 0, WIDTH, HEIGHT);
  context.fillStyle = '#000';
  context.textBaseline = 'top';

  const linesOf = (text: string) => wrapLetterLine((part) => context.measureText(part).width, text, WIDTH - 2 * MARGIN);

  let y = MARGIN + 40;
  context.font = `700 52px ${FONTS}`;
  context.textAlign = 'center';
  for (const line of linesOf(letter.title)) {
    context.fillText(line, WIDTH / 2, y);
    y += TITLE_LINE_HEIGHT;
  }
  y += TITLE_GAP;

  context.font = `400 34px ${FONTS}`;
  context.textAlign = 'left';
  const write = (text: string) => {
    for (const line of linesOf(text)) {
      context.fillText(line, MARGIN, y);
      y += LINE_HEIGHT;
    }
    y += PARAGRAPH_GAP;
  };
  write(letter.to);
  y += 12;
  const indent = isChinese ? '\u3000\u3000' : '    ';
  for (const paragraph of letter.paragraphs) write(indent + paragraph);

  y = Math.max(y, CLOSING_Y);
  context.textAlign = 'right';
  context.fillText(letter.seal, WIDTH - MARGIN, y);
  context.fillText(letter.date, WIDTH - MARGIN, y + 2 * LINE_HEIGHT);

  return new Promise((resolve, reject) => {
    canvas.toBlob((blob) => (blob ? resolve(blob) : reject(new Error('toBlob null'))), 'image/png');
  });
}
