/** Closes the tab of a workbook. The editor itself asks about unsaved changes. */
import { fileKey, tryClosing } from "../surfaces/index.ts";
import { useAttempts, useWorkbookSurfaces, workbookSettled, workbooks } from "./editors.ts";
import { t } from "./texts.ts";

/** Returns whether the tab may be closed. */
export async function closeWorkbook(threadId: string, path: string): Promise<boolean> {
  const key = fileKey(threadId, path);
  await workbookSettled(threadId, path);
  const isClosed = await closeSurface(useWorkbookSurfaces.getState()[key]);
  if (isClosed) {
    useWorkbookSurfaces.setState({ [key]: undefined });
    useAttempts.setState({ [key]: undefined });
  }
  return isClosed;
}

export function closeSurface(surfaceId: string | undefined): Promise<boolean> {
  return tryClosing(
    () => askToClose(surfaceId),
    () => workbooks.refresh(),
    t.closeFailed(),
  );
}

async function askToClose(surfaceId: string | undefined): Promise<boolean> {
  await workbooks.refresh();
  await workbooks.hasPage(surfaceId);
  const surface = workbooks.residentHandle(surfaceId);
  if (!surface) return true;
  if (workbooks.find(surfaceId)?.lifecycle !== "failed-recoverable") {
    return (await workbooks.control({ kind: "begin-close", surface, reason: "tab-close" })).kind === "closed";
  }
  const result = await workbooks.control({ kind: "recover", surface, action: "close-with-recovery" });
  if (result.kind === "failed") throw new Error(result.reason);
  return true;
}
