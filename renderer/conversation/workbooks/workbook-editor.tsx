/** A workbook in the panel, where it can be edited. */
import { type ReactNode, useEffect } from "react";
import { ended, errorCode } from "../../../shared/index.ts";
import { Button, EmptyState } from "../../ui-kit/index.ts";
import { ErrorText } from "../notices/index.ts";
import { EDITOR_TEXTS, fileKey, isResident, OpenElsewhere, SurfaceOpening, SurfaceView } from "../surfaces/index.ts";
import { ensureWorkbook, takesThreads, useAttempts, useWorkbookSurfaces, workbooks } from "./editors.ts";
import { t } from "./texts.ts";
import styles from "./workbooks.module.css";

interface WorkbookEditorProps {
  readonly threadId: string;
  readonly path: string;
}

export function WorkbookEditor({ threadId, path }: WorkbookEditorProps) {
  const key = fileKey(threadId, path);
  const surfaceId = useWorkbookSurfaces((surfaces) => surfaces[key]);
  const surface = workbooks.useHost((host) => workbooks.find(surfaceId, host));
  const attempt = useAttempts((attempts) => attempts[key]);
  const isHostRunning = workbooks.useHost((host) => host?.suspended === false);
  const isLost = workbooks.useIsLost();
  const open = () => void ended(ensureWorkbook(threadId, path));
  // The effect must not depend on `open`: a workbook whose editor is closed to free memory while it is on screen would
  // be opened again at once.
  // biome-ignore lint/correctness/useExhaustiveDependencies: `open` is made of these
  useEffect(() => void (isHostRunning && open()), [threadId, path, isHostRunning]);
  // While the editor was restored or got another file, it couldn't be tied to the thread.
  const isReady = surface !== undefined && takesThreads(surface);
  const error = attempt?.status === "failed" ? attempt.error : undefined;
  // biome-ignore lint/correctness/useExhaustiveDependencies: once each time that the editor becomes ready
  useEffect(() => void (isReady && error && open()), [isReady]);

  const opening = <SurfaceOpening>{t.opening()}</SurfaceOpening>;
  const isUntied = isReady && error;
  if (surface && isResident(surface) && !isLost && !isUntied) {
    return <SurfaceView client={workbooks} surface={surface} icon="fileSheet" opening={opening} />;
  }
  if (isLost || error) {
    // A file outside the project can only be opened in the editor's own dialog.
    const canRetry = isLost || errorCode(error) !== "OUTSIDE_PROJECT";
    return (
      <Instead
        title={t.cannotOpen()}
        description={
          isLost ? EDITOR_TEXTS.controlLost() : <ErrorText error={error} fallback={EDITOR_TEXTS.unreadable()} />
        }
        action={canRetry ? EDITOR_TEXTS.retry() : undefined}
        onAction={open}
      >
        {!isLost && canRetry && errorCode(error) !== "NOT_FOUND" && <OpenElsewhere threadId={threadId} path={path} />}
      </Instead>
    );
  }
  if (attempt || !surface) return opening;
  const hasFailed = surface.lifecycle === "failed-terminal";
  return (
    <Instead
      title={hasFailed ? t.cannotOpen() : t.released()}
      description={hasFailed ? t.unavailable() : surface.reclaimed && EDITOR_TEXTS.reclaimed()}
      action={EDITOR_TEXTS.reopen()}
      onAction={open}
    />
  );
}

interface InsteadProps {
  readonly title: string;
  readonly description: ReactNode;
  readonly action: string | undefined;
  readonly onAction: () => void;
  /** Is shown beside the action. */
  readonly children?: ReactNode;
}

function Instead({ title, description, action, onAction, children }: InsteadProps) {
  const button = action && (
    <>
      <Button onClick={onAction}>{action}</Button>
      {children}
    </>
  );
  return (
    <EmptyState icon="fileSheet" title={title} description={description} action={button} className={styles.instead} />
  );
}
