/**
 * Finds the view of a file. Two views of the same file would overwrite each other's changes, so an open file is shown
 * in its existing view.
 */
import { setImmediate } from "node:timers/promises";
import type { DesktopPage } from "@quorvel/desktop";
import { requireRuntime, viewOf } from "../state/runtime.ts";
import type { SheetsView } from "../state/view.ts";

/** The path of the shown workbook. An imported file can't be saved there. */
export function getSheetsWorkbookPath(page: DesktopPage): string | undefined {
  return shownPath(viewOf(page));
}

/**
 * The page that shows the file with this real path or is opening it. Undefined if there is none or it is being closed.
 */
export async function findSheetsPage(path: string): Promise<DesktopPage | undefined> {
  return (await stayingViewOf(path))?.page;
}

/**
 * The view of a file. If it is saving and closing, this waits until it is closed. But if the person is being asked
 * about the close, the view is returned, so that they see the question.
 */
export async function stayingViewOf(path: string, except?: SheetsView): Promise<SheetsView | undefined> {
  const view = otherViewOf(path, except);
  if (!view?.closing || view.isAskedToClose || !(await view.closing)) return view;
  // Gives the code that closes the view time for releasing it.
  await setImmediate();
  return stayingViewOf(path, except);
}

export function otherViewOf(path: string, except?: SheetsView): SheetsView | undefined {
  return [...requireRuntime().views.values()].find(
    (view) => view !== except && [shownPath(view), view.opening, queuedPath(view)].includes(path),
  );
}

const queuedPath = ({ queued }: SheetsView) => (queued === "blank" ? undefined : queued?.path);

function shownPath({ bound }: SheetsView): string | undefined {
  return bound?.target?.path ?? bound?.file.path;
}
