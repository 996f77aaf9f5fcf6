/*
 * Paints layered hills under a sun as a JPEG, entirely from a light, a place number and a size.
 * The place seeds a number generator, whose draws set first the sun and then six ridge lines from
 * far to near. These become SVG paths coloured between the far and near tones of the light, and
 * sharp turns the SVG into a picture. All draws come from one sequence, so adding, removing or
 * reordering one changes the pictures of existing places.
 */
import sharp from 'sharp';

/** Sky from top to bottom, the sun, and the ranges from the farthest to the nearest. */
const LIGHTS = {
  dawn: { sky: ['#e9d8c4', '#f6e7d2', '#f3cfa5'], sun: '#fff6e4', far: '#d9b995', near: '#5b4636' },
  dusk: { sky: ['#2f3f5c', '#a56b6a', '#f0a76b'], sun: '#ffdca8', far: '#a4636a', near: '#1d1c2c' },
  forest: { sky: ['#c9d9d2', '#e3ebe2', '#eef0e2'], sun: '#ffffff', far: '#a9c2b4', near: '#1f4037' },
  sea: { sky: ['#6fa3b8', '#b5d3d6', '#e7ece2'], sun: '#fffaf0', far: '#7fb0b8', near: '#0e4a55' },
  night: { sky: ['#0b1424', '#18283f', '#3d4f66'], sun: '#e9edf2', far: '#2b3d54', near: '#060b13' },
  autumn: { sky: ['#d7c9b2', '#efe0c4', '#f2d49a'], sun: '#fff4da', far: '#d39a5c', near: '#6d2f1b' },
} as const;

export type Light = keyof typeof LIGHTS;

export interface Landscape {
  light: Light;
  /** Another number, another place. */
  place: number;
  width: number;
  height: number;
}

/**
 * At least 2, because depth divides by one less than this.
 */
const RANGES = 6;

/** Numbers from 0 to 1, the same ones for the same place. */
function randomFrom(place: number) {
  // The product may exceed 32 bits; the bit operations below keep only its low 32. Place 0 works
  // too, since the added constant moves the state away from 0.
  let state = place * 2654435761;
  return () => {
    state = (Math.imul(state ^ (state >>> 15), 2246822519) + 0x9e3779b9) >>> 0;
    return ((state ^ (state >>> 13)) >>> 0) / 2 ** 32;
  };
}

/** A ridge line by halving: 65 heights around 0, the rougher the nearer. */
function ridge(random: () => number, roughness: number) {
  // The 65 points leave 64 gaps, which halve evenly down to 1. A round with step 64 sets point 32,
  // the next sets 16 and 48, and so on, each from ends that are already set. The swing shrinks by
  // the roughness every round, so a higher roughness leaves more jagged detail.
  const heights = new Array<number>(65).fill(0);
  heights[0] = random() - 0.5;
  heights[64] = random() - 0.5;
  for (let step = 64, swing = 0.9; step > 1; step /= 2, swing *= roughness) {
    for (let left = 0; left < 64; left += step) {
      const middle = ((heights[left] ?? 0) + (heights[left + step] ?? 0)) / 2;
      heights[left + step / 2] = middle + (random() - 0.5) * swing;
    }
  }
  return heights;
}

/**
 * Expects colours as # and six hex digits. Halfway from #d9b995 to #5b4636, red goes from 217 to
 * 154, and the result is #9a8066. The padding keeps a part below 16 at two digits.
 */
function mix(from: string, to: string, share: number) {
  const part = (colour: string, at: number) => Number.parseInt(colour.slice(at, at + 2), 16);
  const parts = [1, 3, 5].map((at) => Math.round(part(from, at) + (part(to, at) - part(from, at)) * share));
  return `#${parts.map((value) => value.toString(16).padStart(2, '0')).join('')}`;
}

/** Hills behind hills in the haze: pictures to look at that belong to nobody. */
function drawLandscape({ light, place, width, height }: Landscape): string {
  const { sky, sun, far, near } = LIGHTS[light];
  const random = randomFrom(place);
  const sunX = width * (0.2 + random() * 0.6);
  const sunY = height * (0.16 + random() * 0.16);
  const ranges = Array.from({ length: RANGES }, (_, index) => {
    // Runs from 0 for the farthest range to 1 for the nearest. At a height of 1000 the base line
    // sinks from 420 to 840, while the swing grows from 200 to 300.
    const depth = index / (RANGES - 1);
    const level = height * (0.42 + depth * 0.42);
    const tall = height * (0.2 + depth * 0.1);
    const points = ridge(random, 0.46 + depth * 0.06)
      .map((value, at) => `${((at / 64) * width).toFixed(1)},${(level - value * tall).toFixed(1)}`)
      .join(' L');
    // The exponent holds the middle ranges closer to the far colour: a depth of 0.2 gives a share
    // of about 0.13.
    const colour = mix(far, near, depth ** 1.25);
    // Each range fades downwards into the lowest sky colour, by 55 percent at the back and not at
    // all in front.
    return `<linearGradient id="r${index}" x2="0" y2="1"><stop stop-color="${colour}"/>
      <stop offset="1" stop-color="${mix(colour, sky[2], 0.55 * (1 - depth))}"/></linearGradient>
      <path fill="url(#r${index})" d="M0,${height} L${points} L${width},${height}Z"/>`;
  });
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}">
    <linearGradient id="sky" x2="0" y2="1">
      <stop stop-color="${sky[0]}"/><stop offset=".45" stop-color="${sky[1]}"/><stop offset=".8" stop-color="${sky[2]}"/>
    </linearGradient>
    <radialGradient id="glow"><stop stop-color="${sun}" stop-opacity=".8"/>
      <stop offset=".25" stop-color="${sun}" stop-opacity=".35"/><stop offset=".6" stop-color="${sun}" stop-opacity=".08"/><stop offset="1" stop-color="${sun}" stop-opacity="0"/></radialGradient>
    <rect width="100%" height="100%" fill="url(#sky)"/>
    <circle cx="${sunX}" cy="${sunY}" r="${height * 0.5}" fill="url(#glow)"/>
    <circle cx="${sunX}" cy="${sunY}" r="${height * 0.045}" fill="${sun}"/>
    ${ranges.join('')}</svg>`;
}

export const paintLandscape = (landscape: Landscape) =>
  sharp(Buffer.from(drawLandscape(landscape)))
    .jpeg({ quality: 82, mozjpeg: true })
    .toBuffer();
