import './badges.css';

interface UnreadDotProps {
  muted?: boolean;
  /** a ring in the colour of the tab bar, for a dot on an icon */
  ring?: boolean;
  /** accessible label; without one the dot is hidden from screen readers */
  label?: string;
}

export function UnreadDot({ muted, ring, label }: UnreadDotProps) {
  return (
    // biome-ignore lint/a11y/useAriaPropsSupportedByRole: the label comes with its role
    <span
      className="vq-dot"
      data-muted={muted ? 'true' : undefined}
      data-ring={ring ? 'true' : undefined}
      role={label ? 'img' : undefined}
      aria-label={label}
      aria-hidden={label ? undefined : 'true'}
    />
  );
}
