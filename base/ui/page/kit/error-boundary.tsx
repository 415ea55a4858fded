/*
 * Catches what is thrown while React renders the tree below it, logs and reports it, and draws a
 * short line or nothing in its place. Nothing here sets hasError back, so a part that failed stays
 * so until it is mounted anew. Errors in event handlers or later callbacks don't come here.
 */
import { Component, type ComponentType, type ErrorInfo, type ReactNode } from 'react';
import { processLog } from '../../../core/common/process-log';
import { reportException } from '../../../core/page/crash-reporter';

export interface ErrorBoundaryProps {
  /** What the user reads, and the log. */
  name: string;
  /** False: nothing stands where it failed. */
  showTip?: boolean;
  children?: ReactNode;
}

/** A part of the page that fails takes nothing else with it. */
export class ErrorBoundary extends Component<ErrorBoundaryProps, { hasError: boolean }> {
  override readonly state = { hasError: false };

  static getDerivedStateFromError(): { hasError: boolean } {
    return { hasError: true };
  }

  override componentDidCatch(error: Error, { componentStack }: ErrorInfo): void {
    processLog.error(`[ErrorBoundary][${this.props.name}]`, error, componentStack);
    reportException(error, { name: this.props.name, componentStack });
  }

  override render(): ReactNode {
    const { name, showTip = true, children } = this.props;
    if (!this.state.hasError) return children;
    return showTip && <div className="tm-failed" role="alert">{`运行错误 - [${name}]`}</div>;
  }
}

/**
 * Call it once, outside any render: each call makes a new component type, which React would mount
 * afresh, losing the state below.
 */
export function withErrorBoundary(name: string, showTip = true) {
  return <Props extends object>(Guarded: ComponentType<Props>) =>
    (props: Props) => (
      <ErrorBoundary name={name} showTip={showTip}>
        <Guarded {...props} />
      </ErrorBoundary>
    );
}
