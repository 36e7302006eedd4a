/** A workbook in the panel, where it can be edited. */
import { useEffect } from "react";
import { ended } from "../../../shared/index.ts";
import { Button, EmptyState } from "../../ui-kit/index.ts";
import { isResident, SurfaceOpening, SurfaceView } from "../surfaces/index.ts";
import { ensureWorkbook, takesThreads, useAttempts, useWorkbookSurfaces, workbookKey, workbooks } from "./editors.ts";
import { t } from "./texts.ts";
import styles from "./workbooks.module.css";

interface WorkbookEditorProps {
  readonly threadId: string;
  readonly path: string;
}

export function WorkbookEditor({ threadId, path }: WorkbookEditorProps) {
  const key = workbookKey(threadId, path);
  const surfaceId = useWorkbookSurfaces((surfaces) => surfaces[key]);
  const surface = workbooks.useHost((host) => workbooks.find(surfaceId, host));
  const attempt = useAttempts((attempts) => attempts[key]);
  const isHostRunning = workbooks.useHost((host) => host?.suspended === false);
  const isLost = workbooks.useIsLost();
  const open = () => void ended(ensureWorkbook(threadId, path));
  // Only on coming here: one that is closed on screen to free memory would otherwise be opened again at once.
  // biome-ignore lint/correctness/useExhaustiveDependencies: `open` is made of these
  useEffect(() => void (isHostRunning && open()), [threadId, path, isHostRunning]);
  // While it was restored, or got another file, its thread could not be tied to it.
  const isReady = surface !== undefined && takesThreads(surface);
  // biome-ignore lint/correctness/useExhaustiveDependencies: once each time that the editor becomes ready
  useEffect(() => void (isReady && attempt?.status === "failed" && open()), [isReady]);

  const opening = <SurfaceOpening>{t.opening()}</SurfaceOpening>;
  const isUntied = isReady && attempt?.status === "failed";
  if (surface && isResident(surface) && !isLost && !isUntied) {
    return <SurfaceView client={workbooks} surface={surface} icon="fileSheet" opening={opening} />;
  }
  const failure = isLost ? t.controlLost() : attempt?.status === "failed" && attempt.message;
  if (failure) {
    const canRetry = isLost || attempt?.status !== "failed" || attempt.canRetry;
    return (
      <Instead title={t.cannotOpen()} description={failure} action={canRetry ? t.retry() : undefined} onAction={open} />
    );
  }
  if (attempt || !surface) return opening;
  const hasFailed = surface.lifecycle === "failed-terminal";
  return (
    <Instead
      title={hasFailed ? t.cannotOpen() : t.released()}
      description={hasFailed ? t.unavailable() : surface.reclaimed && t.reclaimed()}
      action={t.reopen()}
      onAction={open}
    />
  );
}

interface InsteadProps {
  readonly title: string;
  readonly description: string | false | undefined;
  readonly action: string | undefined;
  readonly onAction: () => void;
}

function Instead({ title, description, action, onAction }: InsteadProps) {
  const button = action && <Button onClick={onAction}>{action}</Button>;
  return (
    <EmptyState icon="fileSheet" title={title} description={description} action={button} className={styles.instead} />
  );
}
