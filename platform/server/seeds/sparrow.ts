/*
 * Draws a sparrow as SVG and turns it into a WebP with a transparent background. The tail, legs,
 * body, head and beak come first with a wide white stroke, which forms the outline. Body and head
 * are then painted again without it, so that no white line remains where they meet. The eye and
 * the extra of the mood go on top.
 */
import sharp from 'sharp';

/**
 * Both parts use the coordinates of the 320 by 320 drawing, with the eye placed on the head around
 * x 206. Another mood needs both parts, and its key joins the Mood type by itself.
 */
const MOODS = {
  happy: {
    eye: '<path d="M196 118q10-13 20 0" fill="none" stroke="#2b211b" stroke-width="7" stroke-linecap="round"/>',
    extra: '<path d="M268 62l8 18 18 8-18 8-8 18-8-18-18-8 18-8z" fill="#f2b84b"/>',
  },
  asleep: {
    eye: '<path d="M194 116q11 11 22 0" fill="none" stroke="#2b211b" stroke-width="7" stroke-linecap="round"/>',
    extra: `<g fill="none" stroke="#4f7f8c" stroke-width="9" stroke-linecap="round" stroke-linejoin="round">
      <path d="M240 70h22l-22 24h22"/><path d="M276 30h28l-28 30h28"/></g>`,
  },
} as const;

export type Mood = keyof typeof MOODS;

/** A sparrow with a bell, 320 by 320, on nothing. */
const drawSparrow = (
  mood: Mood,
) => `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 320 320" width="320" height="320">
  <g stroke="#fff" stroke-width="14" stroke-linejoin="round" paint-order="stroke">
    <path d="M74 190L20 214l16 22 62-4z" fill="#6b4a35"/>
    <path d="M134 268v24m34-24v24" stroke="#b5793c" stroke-width="8" stroke-linecap="round"/>
    <ellipse cx="150" cy="196" rx="92" ry="76" fill="#e9d6bd"/>
    <circle cx="188" cy="122" r="58" fill="#a4673f"/>
    <path d="M240 116l32 12-32 14z" fill="#e0a04a"/>
  </g>
  <ellipse cx="150" cy="196" rx="92" ry="76" fill="#e9d6bd"/>
  <circle cx="188" cy="122" r="58" fill="#a4673f"/>
  <path d="M134 146a58 58 0 0 0 110-8q-20 10-40 6t-34 14q-22 8-36-12z" fill="#f6ead8"/>
  <path d="M66 178q48-38 104 4-8 58-66 56-36-18-38-60z" fill="#8a5a3a"/>
  <path d="M82 190q36-14 70 6M88 212q28-8 52 6" fill="none" stroke="#6b4a35" stroke-width="6" stroke-linecap="round"/>
  <circle cx="222" cy="146" r="9" fill="#e79a86" opacity=".8"/>
  <path d="M168 182q26 12 52-2" fill="none" stroke="#00796b" stroke-width="9" stroke-linecap="round"/>
  <path d="M182 214q2-28 16-28t16 28l5 7h-42z" fill="#f2b84b"/><circle cx="198" cy="225" r="6" fill="#b5793c"/>
  ${MOODS[mood].eye}${MOODS[mood].extra}</svg>`;

/**
 * WebP keeps the transparency around the bird, which a JPEG would lose.
 */
export const paintSparrow = (mood: Mood) =>
  sharp(Buffer.from(drawSparrow(mood)))
    .webp({ quality: 90 })
    .toBuffer();
