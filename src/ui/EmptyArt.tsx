import type { ReactNode } from 'react';
import './emptyBlock.css';

export type EmptyArtName = 'conversation' | 'contacts' | 'notification' | 'saved';

/** An icon of the 24 grid, drawn large in the brand's stroke. */
const large = (x: number, y: number, scale: number, paths: string[]) => (
  <g stroke="var(--vrel-brand-line-art)" fill="var(--vrel-bg-page)">
    <g transform={`translate(${x} ${y}) scale(${scale})`} strokeWidth={4 / scale}>
      {paths.map((path) => (
        <path key={path} d={path} />
      ))}
    </g>
  </g>
);

/** Left, top, right and bottom of each drawing on a field of 120 by 120; the disc behind it reaches further. */
const ARTS: Record<EmptyArtName, { box: [number, number, number, number]; drawing: ReactNode }> = {
  conversation: {
    box: [29, 25.4, 95.4, 91.6],
    drawing: (
      <>
        {large(24.72, 21.12, 3.12, [
          'M2.992 16.342a2 2 0 0 1 .094 1.167l-1.065 3.29a1 1 0 0 0 1.236 1.168l3.413-.998a2 2 0 0 1 1.099.092 10 10 0 1 0-4.777-4.719',
        ])}
        <path d="M50 52h26M50 64h16" stroke="var(--vrel-icon-muted)" />
      </>
    ),
  },
  contacts: {
    box: [25.8, 19, 103, 81.6],
    drawing: (
      <>
        <g stroke="var(--vrel-icon-muted)" fill="var(--vrel-bg-page)">
          <circle cx="46" cy="36" r="11" />
          <path d="M27.8 72c0-11 8-18 18.2-18 4 0 7.6 1 10.6 3" />
        </g>
        <g stroke="var(--vrel-brand-line-art)" fill="var(--vrel-bg-page)">
          <circle cx="68" cy="35" r="14" />
          <path d="M43 79.6c0-14 11-23.6 25-23.6s25 9.6 25 23.6z" />
        </g>
        <circle cx="91" cy="69" r="12" fill="var(--vrel-brand-soft)" stroke="var(--vrel-bg-disc)" strokeWidth="3" />
        <path d="M91 63.5v11M85.5 69h11" stroke="var(--vrel-brand-line-art)" strokeWidth="3" />
      </>
    ),
  },
  notification: {
    box: [33.4, 25.4, 91.4, 91.8],
    drawing: large(24.9, 21.1, 3.12, [
      'M10.268 21a2 2 0 0 0 3.464 0',
      'M3.262 15.326A1 1 0 0 0 4 17h16a1 1 0 0 0 .74-1.673C19.41 13.956 18 12.499 18 8A6 6 0 0 0 6 8c0 4.499-1.411 5.956-2.738 7.326',
    ]),
  },
  saved: {
    box: [39, 28.6, 85.8, 88.2],
    drawing: (
      <>
        {large(25.6, 21.4, 3.07, [
          'M17 3a2 2 0 0 1 2 2v15a1 1 0 0 1-1.496.868l-4.512-2.578a2 2 0 0 0-1.984 0l-4.512 2.578A1 1 0 0 1 5 20V5a2 2 0 0 1 2-2z',
        ])}
        <path d="M54 46h17" stroke="var(--vrel-icon-muted)" />
      </>
    ),
  },
};

/** where the disc ends, and how far from it the title begins */
const DISC_END = 116;
const TITLE_GAP = 16;

export function EmptyArt({ art }: { art: EmptyArtName }) {
  const {
    box: [x0, y0, x1, y1],
    drawing,
  } = ARTS[art];
  const width = Number((x1 - x0).toFixed(1));
  const height = Number((y1 - y0).toFixed(1));
  return (
    <svg
      className="vq-empty__art"
      viewBox={`${x0} ${y0} ${width} ${height}`}
      width={width}
      height={height}
      style={{ marginBottom: Math.round(DISC_END - y1 + TITLE_GAP) }}
      fill="none"
      strokeWidth="4"
      strokeLinecap="round"
      strokeLinejoin="round"
      aria-hidden="true"
    >
      <circle className="vq-empty__disc" cx="60" cy="60" r="56" />
      {drawing}
    </svg>
  );
}
