import { Button, EmptyState } from "../../ui-kit/index.ts";
import { reportErrorToast } from "../notices/index.ts";
import { PageLoadingFallback } from "./plain-screen.tsx";
import { t } from "./texts.ts";

interface NotLoadedProps {
  readonly status: "loading" | "failed";
  readonly failure: string;
  readonly load: () => Promise<unknown>;
}

/** Takes the place of something that is still loading, or couldn't be loaded. */
export function NotLoaded({ status, failure, load }: NotLoadedProps) {
  if (status === "loading") return <PageLoadingFallback />;
  const action = <Button onClick={() => load().catch(reportErrorToast)}>{t.retry()}</Button>;
  return <EmptyState icon="error" title={failure} action={action} />;
}
