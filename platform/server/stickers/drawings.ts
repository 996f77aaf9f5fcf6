/*
 * Holds the drawings of two sticker packs as pieces of SVG and paints any one of them as a WebP
 * with a paper edge. The sparrows are put together from a choice of eye, beak and wing plus an
 * extra, while the outdoor things are written out whole. A drawing is only a fragment without an
 * svg root; the root, the size and the edge are added when it is painted. The sparrows are built
 * while the module loads, so the parts and helpers they use have to be defined above them.
 */
import sharp from 'sharp';

/**
 * Sets the size of the picture, not the coordinates: the viewBox stays at 320 by 320. The edge
 * strokes do not scale with the drawing, so a larger picture would have a relatively thinner edge.
 */
export const DRAWN_PX = 320;

/**
 * Gives attributes rather than an element, so it fits on a single path or on a group whose paths
 * inherit it, as the asleep sparrow does. Without the fill of none, SVG would fill open curves
 * with black.
 */
const line = (width: number, colour = '#2b211b') =>
  `fill="none" stroke="${colour}" stroke-width="${width}" stroke-linecap="round" stroke-linejoin="round"`;

// A sparrow with a bell

const EYE = {
  open: '<circle cx="206" cy="116" r="8" fill="#2b211b"/><circle cx="209" cy="113" r="2.5" fill="#fff"/>',
  wide: '<circle cx="206" cy="114" r="14" fill="#fff"/><circle cx="208" cy="114" r="7" fill="#2b211b"/>',
  smiling: `<path d="M196 119q10-13 20 0" ${line(7)}/>`,
  closed: `<path d="M194 116q11 11 22 0" ${line(7)}/>`,
  tight: `<path d="M196 107l17 9-17 9" ${line(7)}/>`,
};
/**
 * The roots of both beaks lie inside the circle of the head, which is painted later and covers
 * them. The head reaches x 246, so the shut beak, which starts at 240, loses its first 6 units.
 */
const BEAK = {
  shut: '<path d="M240 116l32 12-32 14z" fill="#e0a04a"/>',
  open: '<path d="M238 122l36-16-16 24z" fill="#e0a04a"/><path d="M238 128l30 18-34 4z" fill="#b5793c"/>',
};
/**
 * Both wings consist of a filled shape and two feather lines. The raised one reaches up to about x
 * 34, y 110, so an extra in the upper left corner has to stay above that, as the lines of the
 * hello sparrow do.
 */
const WING = {
  resting: `<path d="M66 178q48-38 104 4-8 58-66 56-36-18-38-60z" fill="#8a5a3a"/>
    <path d="M82 190q36-14 70 6M88 212q28-8 52 6" ${line(6, '#6b4a35')}/>`,
  raised: `<path d="M150 214q-76-4-116-104 70-6 128 58 8 30-12 46z" fill="#8a5a3a"/>
    <path d="M62 128q46 18 74 62M58 150q28 14 48 38" ${line(6, '#6b4a35')}/>`,
};
/**
 * The path is drawn in a box of 24 by 24, and x and y place the upper left corner of that box. A
 * size of 48 at 248, 40 doubles it: the heart spans x 250 to 294 and its tip lies at y 84.
 */
const heart = (x: number, y: number, size: number) =>
  `<path transform="translate(${x} ${y}) scale(${size / 24})" fill="#c2412c" d="M12 22C5 16 1 12 1 7.500A5.500 5.500 0 0 1 12 5a5.500 5.500 0 0 1 11 2.500C23 12 19 16 12 22z"/>`;

/**
 * The order is the stacking: the beak goes under the head, the wing over the body, and the eye and
 * the extra come last. That is why a tear can lie on the face and a party hat on the head.
 */
const sparrow = (eye: keyof typeof EYE, beak: keyof typeof BEAK, wing: keyof typeof WING, extra: string) => `
  <path d="M74 190L20 214l16 22 62-4z" fill="#6b4a35"/>
  <path d="M134 268v24m34-24v24" ${line(8, '#b5793c')}/>
  ${BEAK[beak]}
  <ellipse cx="150" cy="196" rx="92" ry="76" fill="#e9d6bd"/>
  <circle cx="188" cy="122" r="58" fill="#a4673f"/>
  <path d="M134 146a58 58 0 0 0 110-8q-20 10-40 6t-34 14q-22 8-36-12z" fill="#f6ead8"/>
  ${WING[wing]}
  <circle cx="222" cy="146" r="9" fill="#e79a86" opacity=".8"/>
  <path d="M168 182q26 12 52-2" ${line(9, '#00796b')}/>
  <path d="M182 214q2-28 16-28t16 28l5 7h-42z" fill="#f2b84b"/><circle cx="198" cy="225" r="6" fill="#b5793c"/>
  ${EYE[eye]}${extra}`;

/**
 * The extras use the same coordinates as the bird and have to stay within 0 to 320, or the viewBox
 * cuts them off. The edge needs some room as well: it adds 11 units around a filled shape.
 */
const SPARROW = {
  hello: sparrow('open', 'open', 'raised', `<path d="M40 84q-4-20 8-34M66 76q-2-14 8-26" ${line(8, '#4f7f8c')}/>`),
  happy: sparrow(
    'smiling',
    'shut',
    'resting',
    '<path d="M268 62l8 18 18 8-18 8-8 18-8-18-18-8 18-8z" fill="#f2b84b"/>',
  ),
  love: sparrow('smiling', 'shut', 'resting', heart(248, 40, 48) + heart(92, 56, 34)),
  laughing: sparrow(
    'tight',
    'open',
    'raised',
    '<path d="M184 132q-16 12-10 24 14 4 18-8z" fill="#7fb0b8"/>' +
      `<path d="M262 74l14-14M280 92l18-8" ${line(8, '#e0a04a')}/>`,
  ),
  sad: sparrow(
    'closed',
    'shut',
    'resting',
    `<path d="M206 130q-12 18 0 24 12-6 0-24z" fill="#7fb0b8"/>
    <path d="M72 84a22 22 0 0 1 4-43 30 30 0 0 1 56-4 24 24 0 0 1 6 47z" fill="#9db1b8"/>
    <path d="M84 100l-6 16M108 100l-6 16" ${line(7, '#7fb0b8')}/>`,
  ),
  surprised: sparrow(
    'wide',
    'open',
    'resting',
    `<path d="M276 36l-4 34" ${line(13, '#c2412c')}/><circle cx="269" cy="88" r="7" fill="#c2412c"/>`,
  ),
  asleep: sparrow(
    'closed',
    'shut',
    'resting',
    `<g ${line(9, '#4f7f8c')}><path d="M240 70h22l-22 24h22"/><path d="M276 30h28l-28 30h28"/></g>`,
  ),
  party: sparrow(
    'smiling',
    'open',
    'raised',
    `<path d="M148 80l28-56 42 44z" fill="#00796b"/><path d="M163 52l30-10M156 68l50-14" ${line(7, '#f2b84b')}/>
    <circle cx="176" cy="27" r="9" fill="#c2412c"/>
    <circle cx="258" cy="56" r="7" fill="#c2412c"/><circle cx="284" cy="84" r="6" fill="#00796b"/><circle cx="84" cy="66" r="7" fill="#f2b84b"/>`,
  ),
};

// What belongs to a day outside

const OUTSIDE = {
  hills: `<circle cx="160" cy="160" r="122" fill="#f3cfa5"/><circle cx="206" cy="108" r="26" fill="#fff6e4"/>
    <path d="M43 196l52-64 44 46 38-30 100 48a122 122 0 0 1-234 0z" fill="#7fa796"/>
    <path d="M52 216l70-34 50 28 44-18 52 24a122 122 0 0 1-216 0z" fill="#1f4037"/>`,
  boots: `<path d="M92 46h78l6 104q8 26 52 34 40 8 42 44v22H92z" fill="#a4673f"/>
    <path d="M84 244h194v20q0 14-14 14H98q-14 0-14-14z" fill="#3d2d22"/>
    <path d="M92 46h78l1 26H92z" fill="#e9d6bd"/><path d="M142 100h30M146 128h30M158 156l26-10M184 176l18-18" ${line(9, '#f2b84b')}/>`,
  tea: `<path d="M64 134h164v58q0 66-66 66h-32q-66 0-66-66z" fill="#e9e2d6"/>
    <path d="M64 190q82 34 164 0v4q0 64-66 64h-32q-66 0-66-64z" fill="#00796b"/>
    <path d="M228 152h14q32 0 32 32t-40 36" ${line(15, '#e9e2d6')}/>
    <ellipse cx="146" cy="134" rx="82" ry="20" fill="#9c4a24"/><ellipse cx="146" cy="134" rx="82" ry="20" ${line(8, '#f6f0e6')}/>
    <path d="M120 92q-16-20 0-36t0-34M170 92q-16-20 0-36t0-34" ${line(9, '#b9aa97')}/>`,
  soup: `<path d="M40 150h240q0 104-84 116h-72q-84-12-84-116z" fill="#1f6f78"/>
    <ellipse cx="160" cy="150" rx="120" ry="40" fill="#0e4a55"/><ellipse cx="160" cy="152" rx="104" ry="30" fill="#e8a021"/>
    <path d="M104 146q26-14 52 2t56-4" ${line(9, '#fbe9c2')}/>
    <circle cx="128" cy="162" r="8" fill="#9c4a24"/><circle cx="186" cy="160" r="8" fill="#9c4a24"/><circle cx="214" cy="150" r="6" fill="#5f8a3a"/>
    <path d="M216 142L286 46" ${line(13, '#b5793c')}/>`,
  rain: `<path d="M160 66v164q0 34 30 34t30-30" ${line(12, '#6b4a35')}/>
    <path d="M30 172q10-112 130-116 120 4 130 116-22-22-44 0-22-22-44 0-21-22-42 0-21-22-42 0-22-22-44 0-22-22-44 0z" fill="#c2412c"/>
    <path d="M118 172q4-74 42-116 38 42 42 116-21-22-42 0-21-22-42 0z" fill="#e0674f"/>
    <path d="M62 214l-8 24M104 226l-8 24M262 214l-8 24" ${line(9, '#7fb0b8')}/>`,
  tent: `<path d="M160 62L36 252h248z" fill="#e8a021"/><path d="M160 62l124 190h-76z" fill="#c9841a"/>
    <path d="M150 122l-42 130h84z" fill="#3d2d22"/><path d="M150 122l14 130h28z" fill="#5b4636"/>
    <path d="M250 38a30 30 0 1 0 34 42 34 34 0 0 1-34-42z" fill="#f2d98a"/><path d="M24 254h272" ${line(10, '#1f4037')}/>`,
  leaf: `<path d="M58 262Q44 108 262 52q12 178-120 190-40 2-62-16z" fill="#5f8a3a"/>
    <path d="M58 262Q110 160 216 98M112 184l-8-46M146 152l-4-44M122 176l60 4M158 144l58-2" ${line(8, '#2f5a2a')}/>`,
  bell: `<path d="M160 40a16 16 0 0 1 16 18q56 14 60 86 2 48 28 70H56q26-22 28-70 4-72 60-86a16 16 0 0 1 16-18z" fill="#f2b84b"/>
    <path d="M112 130q4-38 30-48" ${line(10, '#fbe3a9')}/><rect x="46" y="206" width="228" height="26" rx="13" fill="#d99a2b"/>
    <path d="M132 240a28 28 0 0 0 56 0z" fill="#9c6a1c"/><path d="M34 96q-8 26 0 52M286 96q8 26 0 52" ${line(9, '#00796b')}/>`,
};

/** The sticker packs of a new platform. */
export const DRAWN_PACKS = [
  { packID: 'sparrow', name: 'Chirp 啾啾', drawings: SPARROW },
  { packID: 'outside', name: 'Out walking 出门走走', drawings: OUTSIDE },
];

/** Cut out like a paper sticker: the drawing on a white edge that can be seen on white, too. */
const cutOut = (
  drawing: string,
) => `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 320 320" width="${DRAWN_PX}" height="${DRAWN_PX}">
  <style>
    .line * { fill: #ddd6cb !important; stroke: #ddd6cb !important; stroke-width: 22 !important; stroke-linejoin: round; vector-effect: non-scaling-stroke }
    .edge * { fill: #fff !important; stroke: #fff !important; stroke-width: 18 !important; stroke-linejoin: round; vector-effect: non-scaling-stroke }
  </style>
  <g class="line">${drawing}</g><g class="edge">${drawing}</g>${drawing}</svg>`;

/**
 * The drawing is laid down three times: in grey with a stroke of 22, in white with 18, then in its
 * own colours. Half of a stroke lies outside a shape, so 9 units of white show with 2 of grey
 * around them. Lines in a drawing have to be thinner than 18, or they cover their white edge. As
 * everything appears three times, an id inside a drawing would no longer be unique. The low effort
 * makes encoding faster at the price of somewhat larger files.
 */
export const paintSticker = (drawing: string) =>
  sharp(Buffer.from(cutOut(drawing)))
    .webp({ quality: 90, effort: 1 })
    .toBuffer();
