/** The system bars around a page of cards. */
export const CARD_BARS = { top: '--vrel-surface-bar', bottom: '--vrel-surface-canvas' } as const;
