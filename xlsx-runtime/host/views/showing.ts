/** Two views of one file would overwrite each other's changes, so a file that is open already is shown where it is. */
import type { DesktopPage } from "@quorvel/desktop";
import { requireRuntime, viewOf } from "../state/runtime.ts";
import type { SheetsView } from "../state/view.ts";

/** The file of the shown workbook. An import is not saved there. */
export function getSheetsWorkbookPath(page: DesktopPage): string | undefined {
  return shownPath(viewOf(page));
}

/** The page that shows the file with this real path, if one does. */
export function findSheetsPage(path: string): DesktopPage | undefined {
  return otherViewOf(path)?.page;
}

export function otherViewOf(path: string, except?: SheetsView): SheetsView | undefined {
  return [...requireRuntime().views.values()].find((view) => view !== except && shownPath(view) === path);
}

function shownPath({ bound }: SheetsView): string | undefined {
  return bound?.target?.path ?? bound?.file.path;
}
