import { xmlTag } from "../../../../ooxml/index.ts";
import { parseArea, type WorkbookSavePayload } from "../../../../shared/workbook/index.ts";
import { BOOK_ORDER, type Draft, SHEET_ORDER, sheetOf, worksheetOf } from "../draft/draft.ts";
import { refuse } from "../draft/errors.ts";
import type { XmlNode } from "../draft/node.ts";

/** Refuses to change a protection with a password. Records have no password, so it can't be checked here. */
function checkUnguarded(node: XmlNode | undefined, what: string): void {
  const isGuarded = ["password", "hashValue", "workbookPassword", "workbookHashValue"].some((name) =>
    /[^0]/.test(node?.attr(name) ?? ""),
  );
  if (isGuarded) refuse(`${what} is protected by a password.`);
}

export function applyProtection(
  draft: Draft,
  { sheetProtections, protectedRangeStates, workbookProtectionState }: WorkbookSavePayload,
): void {
  for (const wanted of sheetProtections) {
    const { frame, name, kind } = sheetOf(draft, wanted.sheetId);
    const protection = frame.child("sheetProtection");
    // The protection of a chart sheet has attributes of its own.
    if (wanted.protected && kind === "chartsheet")
      frame.ensure("sheetProtection", SHEET_ORDER).set({ content: 1, objects: 1 });
    else if (wanted.protected)
      (protection ?? frame.add('<sheetProtection objects="1" scenarios="1"/>', SHEET_ORDER)).set({ sheet: 1 });
    else {
      checkUnguarded(protection, `The sheet "${name}"`);
      protection?.remove();
    }
  }
  for (const { sheetId, ranges } of protectedRangeStates) {
    const { frame } = worksheetOf(draft, sheetId);
    // A range that still exists keeps its password.
    const former = new Map(frame.child("protectedRanges")?.children.map((range) => [range.attr("name"), range]));
    frame.drop("protectedRanges");
    for (const { name, sqref } of ranges) {
      if (!sqref.trim().split(/\s+/).every(parseArea)) refuse(`"${sqref}" is no list of ranges.`);
      frame
        .ensure("protectedRanges", SHEET_ORDER)
        .add(former.get(name)?.set({ sqref }) ?? xmlTag("protectedRange", { sqref, name }));
      former.delete(name);
    }
  }
  if (workbookProtectionState?.lockStructure)
    draft.book.ensure("workbookProtection", BOOK_ORDER).set({ lockStructure: 1 });
  else if (workbookProtectionState) {
    checkUnguarded(draft.book.child("workbookProtection"), "The workbook's structure");
    draft.book.child("workbookProtection")?.set({ lockStructure: null });
  }
}
