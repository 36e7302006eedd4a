import { Component, type ErrorInfo, type ReactNode } from "react";

interface Props {
  readonly fallback: ReactNode;
  /** When this value changes, the children are rendered again. */
  readonly resetKey?: unknown;
  readonly logAs: string;
  readonly onFailure?: (error: unknown) => void;
  readonly children: ReactNode;
}

interface State {
  readonly failed: boolean;
  readonly resetKey?: unknown;
}

/** Catches errors of its children, so that the rest of the page continues to work. */
export class ErrorBoundary extends Component<Props, State> {
  override state: State = { failed: false, resetKey: this.props.resetKey };

  static getDerivedStateFromError() {
    return { failed: true };
  }

  static getDerivedStateFromProps({ resetKey }: Props, state: State) {
    return resetKey === state.resetKey ? null : { failed: false, resetKey };
  }

  override componentDidCatch(error: unknown, details: ErrorInfo) {
    console.error(this.props.logAs, error, details.componentStack);
    this.props.onFailure?.(error);
  }

  override render() {
    return this.state.failed ? this.props.fallback : this.props.children;
  }
}
