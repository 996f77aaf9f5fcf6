import { CloudOff } from 'lucide-react';
import { Component, type ReactNode, useEffect } from 'react';
import { HeldUpdateError, loadFailureKey } from '@/diagnostics/staleChunk';
import { usePageContext } from '@/mobile/shell/frame/pageContext';
import { isReloadHeld } from '@/store/reloadHold';
import { EmptyBlock } from '@/ui/EmptyBlock';
import { TopBar } from '@/ui/TopBar';

const LOOKS_EVERY_MS = 1000;

interface PageErrorBoundaryProps {
  children: ReactNode;
  /** a page above a tab's root can be left */
  back?: boolean;
}

interface FailureProps {
  error: unknown;
  retry: () => void;
}

/** Whoever waits here for an update gets it as soon as nothing would be lost by it. */
function Failure({ error, retry }: FailureProps) {
  const { active } = usePageContext();
  const isAwaited = active && error instanceof HeldUpdateError;
  useEffect(() => {
    if (!isAwaited) return;
    const timer = setInterval(() => isReloadHeld() || retry(), LOOKS_EVERY_MS);
    return () => clearInterval(timer);
  }, [isAwaited, retry]);
  return (
    <EmptyBlock
      icon={<CloudOff />}
      titleKey="empty.loadFailedTitle"
      descriptionKey={loadFailureKey(error, 'empty.loadFailedDesc')}
      action={{ labelKey: 'retry', onClick: retry }}
    />
  );
}

/** One screen that fails leaves the rest of the app as it is; trying again loads its code anew. */
export class PageErrorBoundary extends Component<PageErrorBoundaryProps, { failure?: { error: unknown } }> {
  override state: { failure?: { error: unknown } } = {};

  static getDerivedStateFromError(error: unknown) {
    return { failure: { error } };
  }

  retry = () => this.setState({ failure: undefined });

  override render() {
    const { failure } = this.state;
    if (!failure) return this.props.children;
    return (
      <>
        {this.props.back && <TopBar back />}
        <Failure error={failure.error} retry={this.retry} />
      </>
    );
  }
}
