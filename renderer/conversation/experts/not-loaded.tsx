import { Button, EmptyState } from "../../ui-kit/index.ts";
import { PageLoadingFallback } from "../frame/plain-screen.tsx";
import { reportErrorToast } from "../notices/index.ts";
import { t } from "./texts.ts";

interface NotLoadedProps {
  readonly status: "loading" | "failed";
  readonly failure: string;
  readonly refresh: () => Promise<void>;
}

/** Stands where a list of experts or teams will be. */
export function NotLoaded({ status, failure, refresh }: NotLoadedProps) {
  if (status === "loading") return <PageLoadingFallback />;
  const action = <Button onClick={() => refresh().catch(reportErrorToast)}>{t.refresh()}</Button>;
  return <EmptyState icon="error" title={failure} action={action} />;
}
