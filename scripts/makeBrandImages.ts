/**
 * Draws the app's icons and start-up pictures from the brand mark into public/:
 * `npx tsx scripts/makeBrandImages.ts` after a change of the mark or of the list of phones.
 */
import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import sharp from 'sharp';
import { STARTUP_DEVICES, startupImageName } from '../build/startupImages';

const PUBLIC = join(import.meta.dirname, '../public');
const TEAL = '#00796B';
const MARK_BOX = { x: 9.5, y: 12.5, width: 40.5, height: 34.5 };

/** The bare mark, `width` wide, with the middle of its ink box at the given point. */
function mark(width: number, centreX: number, centreY: number, color: string): string {
  const scale = width / MARK_BOX.width;
  const x = centreX - (MARK_BOX.x + MARK_BOX.width / 2) * scale;
  const y = centreY - (MARK_BOX.y + MARK_BOX.height / 2) * scale;
  return `<mask id="notch"><rect width="64" height="64" fill="#fff"/><circle cx="41" cy="38" r="13"/></mask>
    <g transform="translate(${x} ${y}) scale(${scale})">
      <circle cx="26" cy="29" r="14" fill="none" stroke="${color}" stroke-width="5" mask="url(#notch)"/>
      <circle cx="41" cy="38" r="9" fill="${color}"/>
    </g>`;
}

async function draw(name: string, width: number, height: number, content: string): Promise<void> {
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}">${content}</svg>`;
  await sharp(Buffer.from(svg)).png({ palette: true, effort: 10 }).toFile(join(PUBLIC, name));
}

/** `radius` and `markWidth` are shares of the side; phones cut their own corners. */
const icon = (name: string, side: number, radius: number, markWidth: number) =>
  draw(
    name,
    side,
    side,
    `<rect width="${side}" height="${side}" rx="${side * radius}" fill="${TEAL}"/>${mark(side * markWidth, side / 2, side / 2, '#fff')}`,
  );

await mkdir(join(PUBLIC, 'splash/mobile'), { recursive: true });
await icon('apple-touch-icon.png', 180, 0, 0.66);
await icon('pwa-192.png', 192, 14 / 64, 0.7276);
await icon('pwa-512.png', 512, 14 / 64, 0.7276);
await icon('pwa-512-maskable.png', 512, 0, 0.54);

for (const [width, height, ratio] of STARTUP_DEVICES) {
  for (const dark of [false, true]) {
    const [w, h] = [width * ratio, height * ratio];
    const ground = `<rect width="${w}" height="${h}" fill="${dark ? '#171412' : '#F7F6F4'}"/>`;
    const content = ground + mark(64 * ratio, w / 2, h / 2, dark ? '#08806F' : TEAL);
    await draw(startupImageName(width, height, ratio, dark), w, h, content);
  }
}
