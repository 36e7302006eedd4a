import { invokeDesktopChannel } from "../desktop/index.ts";
import { BUILD_VERSION } from "./build-version.ts";
import { redactDiagnosticText as redact } from "./redaction.ts";

export async function logRouteError(thrown: unknown, componentStack?: string | null): Promise<void> {
  const error = thrown instanceof Error ? thrown : new Error(String(thrown));
  const message = `[RouteErrorBoundary] ${JSON.stringify({
    name: redact(error.name, 200),
    message: redact(error.message, 2000),
    stack: redact(error.stack, 12_000),
    componentStack: redact(componentStack, 8000),
    route: redact(location.pathname, 2000),
    buildVersion: redact(BUILD_VERSION, 200),
  })}`;
  await invokeDesktopChannel("diagnostics.log", { kind: "error", message }).catch(() => console.error(message));
}
