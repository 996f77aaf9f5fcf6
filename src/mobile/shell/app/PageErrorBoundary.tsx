import { CloudOff } from 'lucide-react';
import { Component, type ReactNode } from 'react';
import { loadFailureKey } from '@/diagnostics/staleChunk';
import { EmptyBlock } from '@/ui/EmptyBlock';
import { TopBar } from '@/ui/TopBar';

interface PageErrorBoundaryProps {
  children: ReactNode;
  /** a page above a tab's root can be left */
  back?: boolean;
}

/** One screen that fails leaves the rest of the app as it is; trying again loads its code anew. */
export class PageErrorBoundary extends Component<PageErrorBoundaryProps, { failure?: { error: unknown } }> {
  override state: { failure?: { error: unknown } } = {};

  static getDerivedStateFromError(error: unknown) {
    return { failure: { error } };
  }

  override render() {
    const { failure } = this.state;
    if (!failure) return this.props.children;
    return (
      <>
        {this.props.back && <TopBar back />}
        <EmptyBlock
          icon={<CloudOff />}
          titleKey="empty.loadFailedTitle"
          descriptionKey={loadFailureKey(failure.error, 'empty.loadFailedDesc')}
          action={{ labelKey: 'retry', onClick: () => this.setState({ failure: undefined }) }}
        />
      </>
    );
  }
}
