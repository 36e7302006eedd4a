/** The frame that all previews have around their content. */
import type { ReactNode } from "react";
import { isOpenableDocument } from "../../shared/conversation/index.ts";
import { Button, EmptyState, Spinner } from "../ui-kit/index.ts";
import { usePreviewHost } from "./host.ts";
import styles from "./previews.module.css";
import type { Loaded } from "./reading.ts";
import { usePreviewSession } from "./session.ts";
import { t } from "./texts.ts";
import { openLocalInDefaultApp } from "./toolbar/items.ts";
import { PreviewToolbar, type ToolbarProps } from "./toolbar/toolbar.tsx";

/** The content must be a flex item of a column that scrolls by itself. */
export function PreviewFrame({ children, ...toolbar }: ToolbarProps & { readonly children: ReactNode }) {
  const { isBare } = usePreviewSession();
  return (
    <div className={styles.frame}>
      {!isBare && <PreviewToolbar {...toolbar} />}
      <div className={styles.body}>{children}</div>
    </div>
  );
}

export function PreviewLoading({ text = t.loading() }: { readonly text?: string }) {
  return (
    <div role="status" className={styles.loading}>
      <Spinner decorative />
      {text}
    </div>
  );
}

export function OpenExternalButton() {
  const host = usePreviewHost();
  const { file } = usePreviewSession();
  if (!isOpenableDocument(file.path)) return null;
  return (
    <Button variant="primary" onClick={() => openLocalInDefaultApp(host, file)}>
      {t.openExternal()}
    </Button>
  );
}

interface PreviewFailureProps {
  readonly message: string;
  /** The file doesn't exist, so it can't be opened in other programs. */
  readonly isMissing?: boolean;
}

export function PreviewFailure({ message, isMissing = false }: PreviewFailureProps) {
  const { refresh } = usePreviewSession();
  const action = (
    <>
      <Button onClick={refresh}>{t.retry()}</Button>
      {!isMissing && <OpenExternalButton />}
    </>
  );
  return (
    <div role="alert" className={styles.notice}>
      <EmptyState icon="fileError" title={message} action={action} />
    </div>
  );
}

interface WhenLoadedProps<Value> {
  readonly loaded: Loaded<Value>;
  readonly children: (value: Value) => ReactNode;
}

export function WhenLoaded<Value>({ loaded, children }: WhenLoadedProps<Value>) {
  if (loaded.status === "loading") return <PreviewLoading />;
  return loaded.status === "error" ? <PreviewFailure message={loaded.message} /> : children(loaded.value);
}
