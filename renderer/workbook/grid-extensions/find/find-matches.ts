import { IFindReplaceService } from "@univerjs/find-replace";
import { type GridRuntime, scrollCellIntoView } from "../../grid/index.ts";

interface CellMatch {
  readonly range: { readonly range: { readonly startRow: number; readonly startColumn: number } };
}

/** Keeps the match that the find panel stands on in sight. Answers what ends it. */
export function followFindMatches({ api, univer }: GridRuntime): () => void {
  const find = univer.__getInjector().get(IFindReplaceService);
  let shown = "";
  const subscription = find.currentMatch$.subscribe((match) => {
    const place = JSON.stringify(match?.range);
    // It is told anew whenever cells change, also while people look elsewhere.
    if (!match || !isCellMatch(match) || place === shown) return;
    shown = place;
    const { startRow, startColumn } = match.range.range;
    // The grid goes to the match first, and not always far enough.
    setTimeout(() => {
      const sheet = api.getActiveWorkbook()?.getActiveSheet();
      if (sheet) void scrollCellIntoView(sheet, startRow, startColumn);
    });
  });
  return () => subscription.unsubscribe();
}

function isCellMatch(match: object): match is CellMatch {
  return "range" in match && typeof match.range === "object" && match.range !== null && "range" in match.range;
}
