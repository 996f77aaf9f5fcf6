import type { ReactNode } from 'react';

/** Drawings of the ten statuses on the 24 grid, in two tones. */
const DRAWINGS = {
  work: (
    <>
      <rect width="20" height="14" x="2" y="3" rx="2" stroke="var(--i1)" />
      <line x1="8" x2="16" y1="21" y2="21" stroke="var(--i2)" />
      <line x1="12" x2="12" y1="17" y2="21" stroke="var(--i2)" />
    </>
  ),
  study: (
    <>
      <path d="M12 5v16" stroke="var(--i2)" />
      <path
        d="M20.001 19A2 2 0 0 0 22 17V5a2 2 0 0 0-1.999-2L16 3.002A5 5 0 0 0 12 5a5 5 0 0 0-4-2H4a2 2 0 0 0-2 2v12a2 2 0 0 0 1.999 2H8a5 5 0 0 1 4 2 5 5 0 0 1 4-2z"
        stroke="var(--i1)"
      />
    </>
  ),
  meet: (
    <>
      <path d="M18 21a8 8 0 0 0-16 0" stroke="var(--i1)" />
      <circle cx="10" cy="8" r="5" stroke="var(--i1)" />
      <path d="M22 20c0-3.37-2-6.5-4-8a5 5 0 0 0-.45-8.3" stroke="var(--i2)" />
    </>
  ),
  sleep: (
    <>
      <path
        d="M20.985 12.486a9 9 0 1 1-9.473-9.472c.405-.022.617.46.402.803a6 6 0 0 0 8.268 8.268c.344-.215.825-.004.803.401"
        stroke="var(--i1)"
      />
      <path d="M15.5 3h5l-5 5.5h5" stroke="var(--i2)" />
    </>
  ),
  game: (
    <>
      <line x1="6" x2="10" y1="11" y2="11" stroke="var(--i2)" />
      <line x1="8" x2="8" y1="9" y2="13" stroke="var(--i2)" />
      <line x1="15" x2="15.01" y1="12" y2="12" stroke="var(--i2)" />
      <line x1="18" x2="18.01" y1="10" y2="10" stroke="var(--i2)" />
      <path
        d="M17.32 5H6.68a4 4 0 0 0-3.978 3.59l-.017.152C2.604 9.416 2 14.456 2 16a3 3 0 0 0 3 3c1 0 1.5-.5 2-1l1.414-1.414A2 2 0 0 1 9.828 16h4.344a2 2 0 0 1 1.414.586L17 18c.5.5 1 1 2 1a3 3 0 0 0 3-3c0-1.545-.604-6.584-.685-7.258q-.01-.075-.017-.151A4 4 0 0 0 17.32 5"
        stroke="var(--i1)"
      />
    </>
  ),
  tv: (
    <>
      <path
        d="M15.033 9.44a.647.647 0 0 1 0 1.12l-4.065 2.352a.645.645 0 0 1-.968-.56V7.648a.645.645 0 0 1 .967-.56z"
        stroke="var(--i2)"
      />
      <path d="M7 21h10" stroke="var(--i1)" />
      <rect width="20" height="14" x="2" y="3" rx="2" stroke="var(--i1)" />
    </>
  ),
  sport: (
    <>
      <path d="M14 21v-3.599a2 2 0 0 0-.857-1.64l-1.886-1.314a2 2 0 0 1-.74-2.317L12 8" stroke="var(--i1)" />
      <path
        d="M19 11h-2.173a1 1 0 0 1-.835-.45L14.904 8.9a2 2 0 0 0-1.67-.9H9.597a2 2 0 0 0-1.485.66L6 11"
        stroke="var(--i1)"
      />
      <path d="M4 19h2.354a2 2 0 0 0 1.725-.988l.58-.988" stroke="var(--i1)" />
      <circle cx="13" cy="4" r="1" fill="var(--i1)" stroke="var(--i1)" />
      <path d="M2 8h3M1.5 12h3" stroke="var(--i2)" />
    </>
  ),
  fish: (
    <>
      <path d="M6.5 12c.94-3.46 4.94-6 8.5-6s6.06 2.54 7 6c-.94 3.47-3.44 6-7 6s-7.56-2.53-8.5-6" stroke="var(--i1)" />
      <path d="M18 12v.5" stroke="var(--i2)" />
      <path d="M16 17.93a9.77 9.77 0 0 1 0-11.86" stroke="var(--i2)" />
      <path
        d="M7 10.67C7 8 5.58 5.97 2.73 5.5c-1 1.5-1 5 .23 6.5-1.24 1.5-1.24 5-.23 6.5C5.58 18.03 7 16 7 13.33"
        stroke="var(--i1)"
      />
      <path d="M10.46 7.26C10.2 5.88 9.17 4.24 8 3h5.8a2 2 0 0 1 1.98 1.67l.23 1.4" stroke="var(--i1)" />
      <path d="m16.01 17.93-.23 1.4A2 2 0 0 1 13.8 21H9.5a5.96 5.96 0 0 0 1.49-3.98" stroke="var(--i1)" />
    </>
  ),
  travel: (
    <>
      <g transform="translate(-1.2 2.4) scale(.9)">
        <path
          d="M17.8 19.2 16 11l3.5-3.5C21 6 21.5 4 21 3c-1-.5-3 0-4.5 1.5L13 8 4.8 6.2c-.5-.1-.9.1-1.1.5l-.3.5c-.2.5-.1 1 .3 1.3L9 12l-2 3H4l-1 1 3 2 2 3 1-1v-3l3-2 3.5 5.3c.3.4.8.5 1.3.3l.5-.2c.4-.3.6-.7.5-1.2"
          stroke="var(--i1)"
        />
      </g>
      <circle cx="4.5" cy="4.5" r="1.7" stroke="var(--i2)" />
      <path d="M4.5 .8v.2M8 4.5h.2M7 2l.1-.1M2 7l-.1.1" stroke="var(--i2)" />
    </>
  ),
  dnd: (
    <>
      <path d="M10.268 21a2 2 0 0 0 3.464 0" stroke="var(--i1)" />
      <path d="M17 17H4a1 1 0 0 1-.74-1.673C4.59 13.956 6 12.499 6 8a6 6 0 0 1 .258-1.742" stroke="var(--i1)" />
      <path d="m2 2 20 20" stroke="var(--i2)" />
      <path d="M8.668 3.01A6 6 0 0 1 18 8c0 2.687.77 4.653 1.707 6.05" stroke="var(--i1)" />
    </>
  ),
} satisfies Record<string, ReactNode>;

export type StatusArtName = keyof typeof DRAWINGS;

interface StatusArtProps {
  name: StatusArtName;
  /** such as "vq-icon vq-icon--panel" */
  className?: string;
}

export const StatusArt = ({ name, className = 'vq-icon' }: StatusArtProps) => (
  <svg className={className} viewBox="0 0 24 24" data-icon={name} aria-hidden="true">
    {DRAWINGS[name]}
  </svg>
);
