import { Copy as CopyIcon, createLucideIcon } from 'lucide-react';

/* Drawn by us on the 24 grid and in the stroke style of the icon set. */

export { CopyIcon };

export const DiceIcon = createLucideIcon('vq-die', [
  ['rect', { x: 3, y: 3, width: 18, height: 18, rx: 4, key: 'face' }],
  ...[
    [8, 8],
    [16, 8],
    [12, 12],
    [8, 16],
    [16, 16],
  ].map(([cx = 0, cy = 0]): ['circle', Record<string, string>] => [
    'circle',
    { cx: `${cx}`, cy: `${cy}`, r: '1.5', fill: 'currentColor', stroke: 'none', key: `pip ${cx} ${cy}` },
  ]),
]);

export const PacketIcon = createLucideIcon('vq-packet', [
  ['rect', { x: 4.5, y: 2.5, width: 15, height: 19, rx: 2.5, key: 'envelope' }],
  ['path', { d: 'M4.5 7.2c2 2.2 4.6 3.3 7.5 3.3s5.5-1.1 7.5-3.3', key: 'flap' }],
  ['circle', { cx: 12, cy: 12.4, r: 1.9, key: 'seal' }],
]);

export const RpsIcon = createLucideIcon('vq-rps', [
  ['path', { d: 'M18 11V6a2 2 0 0 0-2-2 2 2 0 0 0-2 2', key: 'ring finger' }],
  ['path', { d: 'M14 10V4a2 2 0 0 0-2-2 2 2 0 0 0-2 2v2', key: 'middle finger' }],
  ['path', { d: 'M10 10.5V6a2 2 0 0 0-2-2 2 2 0 0 0-2 2v8', key: 'forefinger' }],
  [
    'path',
    {
      d: 'M18 8a2 2 0 1 1 4 0v6a8 8 0 0 1-8 8h-2c-2.8 0-4.5-.86-5.99-2.34l-3.6-3.6a2 2 0 0 1 2.83-2.82L7 15',
      key: 'palm',
    },
  ],
]);

export const TransferIcon = createLucideIcon('vq-transfer', [
  ['rect', { x: 2.5, y: 5, width: 19, height: 14, rx: 2.5, key: 'card' }],
  ['path', { d: 'M2.5 9h19', key: 'band' }],
  ['path', { d: 'M9.5 16.5v-4.6m-1.7 1.6 1.7-1.7 1.7 1.7', key: 'up' }],
  ['path', { d: 'M14.5 11.8v4.6m-1.7-1.6 1.7 1.7 1.7-1.7', key: 'down' }],
]);

export const WaveIcon = createLucideIcon('vq-wave', [
  ['path', { d: 'M3 10v4M7.5 6.5v11M12 3v18M16.5 7.5v9M21 10v4', key: 'bars' }],
]);

export const TabChatFilledIcon = createLucideIcon('vq-tab-chat-filled', [
  [
    'path',
    {
      d: 'M2.992 16.342a2 2 0 0 1 .094 1.167l-1.065 3.29a1 1 0 0 0 1.236 1.168l3.413-.998a2 2 0 0 1 1.099.092 10 10 0 1 0-4.777-4.719',
      fill: 'currentColor',
      key: 'bubble',
    },
  ],
]);

export const TabContactsFilledIcon = createLucideIcon('vq-tab-contacts-filled', [
  [
    'path',
    {
      d: 'M4 19.5v-15A2.5 2.5 0 0 1 6.5 2H19a1 1 0 0 1 1 1v18a1 1 0 0 1-1 1H6.5A2.5 2.5 0 0 1 4 19.5',
      fill: 'currentColor',
      key: 'book',
    },
  ],
  ['path', { className: 'vrel-icon-bg-stroke', d: 'M6.6 17.2H20', key: 'pages' }],
  ['circle', { className: 'vrel-icon-bg-fill', cx: 12.2, cy: 7.6, r: 2.2, stroke: 'none', key: 'head' }],
  ['path', { className: 'vrel-icon-bg-fill', d: 'M8.4 14.2a3.8 3.8 0 0 1 7.6 0z', stroke: 'none', key: 'shoulders' }],
]);

export const TabMeFilledIcon = createLucideIcon('vq-tab-me-filled', [
  ['circle', { cx: 12, cy: 12, r: 10, fill: 'currentColor', key: 'disc' }],
  ['circle', { className: 'vrel-icon-bg-fill', cx: 12, cy: 9.9, r: 3.4, stroke: 'none', key: 'head' }],
  [
    'path',
    {
      className: 'vrel-icon-bg-fill',
      d: 'M5.9 18.6a6.4 6.4 0 0 1 12.2 0A9 9 0 0 1 12 21a9 9 0 0 1-6.1-2.4z',
      stroke: 'none',
      key: 'shoulders',
    },
  ],
]);
