import { Component, type ReactNode } from 'react';
import { describeError, diagLog } from '@/diagnostics/diagLog';

interface ErrorBoundaryProps {
  /** what the children draw: when it is another one they get a new try */
  of: unknown;
  /** stands in their place when they cannot be drawn */
  fallback: ReactNode;
  children: ReactNode;
}

/** Keeps one broken part of a list from taking the whole list away. */
export class ErrorBoundary extends Component<ErrorBoundaryProps, { of: unknown; failed: boolean }> {
  override state = { of: this.props.of, failed: false };

  static getDerivedStateFromError() {
    return { failed: true };
  }

  static getDerivedStateFromProps({ of }: ErrorBoundaryProps, state: { of: unknown }) {
    return of === state.of ? null : { of, failed: false };
  }

  override componentDidCatch(error: unknown) {
    diagLog(`ui: not drawn: ${describeError(error)}`, 'error');
  }

  override render() {
    return this.state.failed ? this.props.fallback : this.props.children;
  }
}
