import { Component, type ErrorInfo, type ReactNode } from "react";
import { Button } from "../../ui-kit/index.ts";
import { navigateTo, PATHS } from "../base/index.ts";
import { logRouteError } from "../diagnostics/index.ts";
import { PlainScreen } from "../screen-kit/index.ts";
import { t } from "./texts.ts";

export class RouteErrorBoundary extends Component<{ readonly children: ReactNode }, { readonly failed: boolean }> {
  override state = { failed: false };

  static getDerivedStateFromError() {
    return { failed: true };
  }

  override componentDidCatch(error: unknown, { componentStack }: ErrorInfo): void {
    void logRouteError(error, componentStack);
  }

  override render(): ReactNode {
    if (!this.state.failed) return this.props.children;
    return (
      <PlainScreen title={t.errorTitle()} description={t.errorText()}>
        <Button variant="primary" onClick={() => location.reload()}>
          {t.reload()}
        </Button>
        <Button onClick={() => location.assign(PATHS.home)}>{t.home()}</Button>
      </PlainScreen>
    );
  }
}

export function NotFoundScreen() {
  return (
    <PlainScreen title={t.notFoundTitle()} description={t.notFoundText()}>
      <Button variant="primary" onClick={() => navigateTo(PATHS.home, { replace: true })}>
        {t.home()}
      </Button>
    </PlainScreen>
  );
}
