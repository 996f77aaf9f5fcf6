import { type ReactNode, useEffect } from 'react';
import { usePageContext } from '@/mobile/shell/frame/pageContext';
import type { LoadState } from '@/store/useContactStore';
import { AsyncView } from '@/ui/AsyncView';
import { ListSection } from '@/ui/ListSection';
import { SkeletonList } from '@/ui/Skeleton';
import { TopBar } from '@/ui/TopBar';
import { listStatusOf } from './ApplicationRow';

/** Loads the requests anew when their page opens; what is there or comes while it shows counts as seen. */
export function useSeenApplications(
  items: readonly unknown[],
  { reload, markRead }: { reload: () => void; markRead: () => void },
): void {
  const { active } = usePageContext();
  useEffect(reload, [reload]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: what comes while the page shows is seen as well
  useEffect(() => {
    if (active) markRead();
  }, [active, items, markRead]);
}

interface ApplicationListProps {
  title: string;
  phase: LoadState;
  /** the requests as rows */
  rows: readonly ReactNode[];
  emptyTitleKey: string;
  emptyDescriptionKey: string;
  errorTitleKey: string;
  onRetry: () => void;
}

/** The page that lists requests. */
export function ApplicationList(props: ApplicationListProps) {
  const { title, phase, rows, emptyTitleKey, emptyDescriptionKey, errorTitleKey, onRetry } = props;
  return (
    <>
      <TopBar back title={title} />
      <AsyncView
        fill
        slot="requests"
        status={listStatusOf(phase, rows.length)}
        skeleton={<SkeletonList variant="contactSub" card />}
        empty={{ art: 'contacts', titleKey: emptyTitleKey, descriptionKey: emptyDescriptionKey }}
        errorTitleKey={errorTitleKey}
        onRetry={onRetry}
      >
        <main className="vq-scroll">
          <div className="vq-page__pad">
            <ListSection inset="avatar">{rows}</ListSection>
          </div>
        </main>
      </AsyncView>
    </>
  );
}
