import { Skeleton } from '@/ui/Skeleton';
import './momentCard.css';

/** Cards that are still to come. */
export function MomentsSkeleton({ count = 3 }: { count?: number }) {
  return Array.from({ length: count }, (_, index) => (
    <div
      // biome-ignore lint/suspicious/noArrayIndexKey: a placeholder is its position
      key={index}
      className="vq-moment vq-moment--skel"
      data-vq-role="moments-skeleton"
      aria-hidden="true"
    >
      <div className="vq-moment__head">
        <Skeleton shape="circle" avatar="md" />
        <Skeleton shape="text" width={0.35} />
      </div>
      <Skeleton shape="text" />
      <Skeleton shape="text" width={0.6} />
      <span className="vq-skel vq-skel--rect" />
    </div>
  ));
}
