import './skeleton.css';
import type { AvatarSize } from './avatarLook';
import { ListRow } from './ListRow';

interface SkeletonProps {
  shape: 'text' | 'circle' | 'rect';
  /** fraction of the width, for text */
  width?: number;
  /** size of a circle or a rect */
  avatar?: AvatarSize | 'icon';
  /** on a ground in the brand colour */
  onBrand?: boolean;
}

type SkeletonVariant = 'conversation' | 'contactSub' | 'contact' | 'setting';

interface SkeletonListProps {
  variant: SkeletonVariant;
  count?: number;
  /** where people have smaller avatars than in most lists */
  avatar?: AvatarSize;
  /** the rows that come lie on a card */
  card?: boolean;
}

const TITLE_WIDTHS = [0.4, 0.55, 0.35, 0.5, 0.45, 0.3];
const SUBTITLE_WIDTHS = [0.7, 0.8, 0.6, 0.75, 0.65, 0.7];

/** someone else's and one's own, with their widths and lines */
const BUBBLES = [
  { isSelf: false, width: 62, lines: 2 },
  { isSelf: false, width: 40, lines: 1 },
  { isSelf: true, width: 55, lines: 1 },
  { isSelf: true, width: 66, lines: 2 },
];

const sizeToken = (size: AvatarSize | 'icon') =>
  size === 'icon'
    ? 'var(--vrel-size-icon-md)'
    : `var(--vrel-size-avatar-${size === 'chatHeader' ? 'chat-header' : size})`;

export function Skeleton({ shape, width = 1, avatar = 'lg', onBrand }: SkeletonProps) {
  const size = sizeToken(avatar);
  return (
    <span
      className={`vq-skel vq-skel--${shape}`}
      data-on-brand={onBrand ? 'true' : undefined}
      style={shape === 'text' ? { width: `${Math.round(width * 100)}%` } : { width: size, height: size }}
    />
  );
}

interface SkeletonRowProps extends Omit<SkeletonListProps, 'count' | 'card'> {
  index?: number;
}

function SkeletonRow({ variant, index = 0, avatar = 'md' }: SkeletonRowProps) {
  const title = <Skeleton shape="text" width={TITLE_WIDTHS[index % TITLE_WIDTHS.length]} />;
  const subtitle = <Skeleton shape="text" width={SUBTITLE_WIDTHS[index % SUBTITLE_WIDTHS.length]} />;
  switch (variant) {
    case 'conversation':
      return (
        <ListRow
          size="lg"
          leading={<Skeleton shape="circle" avatar="lg" />}
          title={title}
          meta={<Skeleton shape="text" />}
          subtitle={subtitle}
        />
      );
    case 'contactSub':
      return <ListRow leading={<Skeleton shape="circle" avatar={avatar} />} title={title} subtitle={subtitle} />;
    case 'contact':
      return <ListRow leading={<Skeleton shape="circle" avatar={avatar} />} title={title} />;
    default:
      return <ListRow leading={<Skeleton shape="rect" avatar="icon" />} title={title} />;
  }
}

export function SkeletonList({ variant, count = 6, avatar, card }: SkeletonListProps) {
  return (
    <div className="vq-skellist" data-card={card ? 'true' : undefined} aria-hidden="true" data-vq-role="skeleton-list">
      {Array.from({ length: count }, (_, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a placeholder is its position
        <SkeletonRow key={index} variant={variant} index={index} avatar={avatar} />
      ))}
    </div>
  );
}

export function SkeletonBubbles() {
  return (
    <div className="vq-skelbubs" aria-hidden="true" data-vq-role="skeleton-bubbles">
      {BUBBLES.map(({ isSelf, width, lines }) => (
        <div key={width} className="vq-skelbub" data-self={isSelf} style={{ width: `${width}%` }}>
          <Skeleton shape="text" />
          {lines > 1 && <Skeleton shape="text" width={0.62} />}
        </div>
      ))}
    </div>
  );
}
