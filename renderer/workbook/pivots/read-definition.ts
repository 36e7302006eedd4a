import { errorMessage } from "../../../shared/index.ts";
import type { WorkbookPivotDefinition } from "../../../shared/workbook/index.ts";
import type { FilePivot, LazyWorkbook } from "../view/index.ts";
import { PivotRefusal } from "./refusal.ts";
import { t } from "./texts.ts";

/** Read from the file the first time that it is asked for. */
export async function readDefinition(
  state: LazyWorkbook,
  { path, cachePath }: Pick<FilePivot, "path" | "cachePath">,
): Promise<WorkbookPivotDefinition> {
  const known = state.pivotDefinitions.get(path);
  if (known) return known;
  if (cachePath === null)
    throw new PivotRefusal("The file does not tell what this pivot table was made of.", t.appPivotDefNotLoaded);
  const { sessionId } = state.file;
  const definition = await window.workbookHost
    .readPivotDefinition({ sessionId, path, cachePath })
    .catch((error: unknown) => {
      throw new PivotRefusal(errorMessage(error), t.appPivotDefNotLoaded);
    });
  // A save in between has changed the file.
  if (state.file.sessionId === sessionId) state.pivotDefinitions.set(path, definition);
  return definition;
}
