import { CloudOff } from 'lucide-react';
import { Component, type ReactNode } from 'react';
import { EmptyBlock } from '@/ui/EmptyBlock';
import { TopBar } from '@/ui/TopBar';

interface PageErrorBoundaryProps {
  children: ReactNode;
  /** a page above a tab's root can be left */
  back?: boolean;
}

/** One screen that fails leaves the rest of the app as it is; trying again loads its code anew. */
export class PageErrorBoundary extends Component<PageErrorBoundaryProps, { failed: boolean }> {
  override state = { failed: false };

  static getDerivedStateFromError() {
    return { failed: true };
  }

  override render() {
    if (!this.state.failed) return this.props.children;
    return (
      <>
        {this.props.back && <TopBar back />}
        <EmptyBlock
          icon={<CloudOff />}
          titleKey="empty.loadFailedTitle"
          descriptionKey="empty.loadFailedDesc"
          action={{ labelKey: 'retry', onClick: () => this.setState({ failed: false }) }}
        />
      </>
    );
  }
}
