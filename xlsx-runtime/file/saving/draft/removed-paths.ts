import type { OpenedWorkbook } from "../../open.ts";
import type { PackageSheet, WorkbookParts } from "../../package/index.ts";

/** What saves have taken out of the file since it was opened, with the files from before: undo may want it back. */
export interface FormerParts {
  /** By the ids of removed sheets. */
  readonly sheets: ReadonlyMap<string, OpenedWorkbook>;
  /** By the paths of pivot tables that were laid out anew, the file with their first layout. */
  readonly pivots: ReadonlyMap<string, OpenedWorkbook>;
}

export function sheetIn({ package: { sheets } }: OpenedWorkbook, id: string): PackageSheet | undefined {
  return sheets.find((sheet) => sheet.id === id);
}

function partsOf(parts: WorkbookParts, path: string): Set<string> {
  const reached = new Set([path]);
  for (const one of reached) for (const link of parts.links(one)) if (!link.external) reached.add(link.target);
  return reached;
}

/** No new part gets the path of one that may come back, since records name parts by their paths. */
export function pathsOfRemoved({ sheets }: FormerParts): Set<string> {
  return new Set(
    [...sheets].flatMap(([id, former]) => {
      const path = sheetIn(former, id)?.path;
      return path === undefined ? [] : [...partsOf(former.package.parts, path)];
    }),
  );
}
