/** A save in the making. The opened file is only read. */
import { AreasByRow, type WorkbookBulkConstantFill } from "../../../../shared/workbook/index.ts";
import {
  renameSheets,
  type SheetRenaming,
  type Shift,
  sheetNameMatches,
  soundFormula,
  storedFormula,
} from "../../../formulas/index.ts";
import type { OpenedWorkbook } from "../../open.ts";
import type { PackageSheet, SheetXml } from "../../package/index.ts";
import { RowChanges } from "../cells/row-changes.ts";
import { StringTable } from "../cells/strings.ts";
import { StyleTable } from "../cells/styles.ts";
import { refuse } from "./errors.ts";
import { words } from "./markup.ts";
import { XmlNode } from "./node.ts";
import { DraftParts } from "./parts.ts";
import { pathsOfRemoved } from "./removed-paths.ts";

export const SHEET_ORDER = words(`sheetPr dimension sheetViews sheetFormatPr cols sheetData sheetCalcPr sheetProtection
  protectedRanges scenarios autoFilter sortState dataConsolidate customSheetViews mergeCells phoneticPr
  conditionalFormatting dataValidations hyperlinks printOptions pageMargins pageSetup headerFooter rowBreaks colBreaks
  customProperties cellWatches ignoredErrors smartTags drawing legacyDrawing legacyDrawingHF drawingHF picture oleObjects
  controls webPublishItems tableParts extLst`);

export const BOOK_ORDER = words(`fileVersion fileSharing workbookPr workbookProtection bookViews sheets functionGroups
  externalReferences definedNames calcPr oleSize customWorkbookViews pivotCaches smartTagPr smartTagTypes webPublishing
  fileRecoveryPr webPublishObjects extLst`);

export type RowChange = Record<string, string | number | null | undefined>;

/** Where a formula stands: in a sheet, maybe in one of its cells as finally placed, or in the workbook at large. */
export interface FormulaPlace {
  readonly sheet?: DraftSheet;
  readonly row?: number;
  readonly column?: number;
}
export type FormulaRewrite = (formula: string, place: FormulaPlace) => string;

export interface DraftSheet extends Pick<PackageSheet, "id" | "kind" | "path" | "xml"> {
  name: string;
  /** What the file's formulas call it; a new sheet has no such name. */
  readonly formerName: string | undefined;
  /** Its element in the workbook's list. */
  readonly entry: XmlNode;
  /** Everything but its cells. */
  readonly frame: XmlNode;
  removed: boolean;
  readonly shifts: Shift[];
  /** What the formulas of its stored cells have yet to go through. */
  readonly rewrites: FormulaRewrite[];
  rows: Map<number, RowChange>;
  readonly cells: RowChanges;
  fills: AreasByRow<WorkbookBulkConstantFill>;
  /** Some of the cells come with a `spill`. */
  hasSpills: boolean;
}

export interface Draft {
  readonly opened: OpenedWorkbook;
  readonly parts: DraftParts;
  readonly bookPath: string;
  readonly book: XmlNode;
  /** In the file's order and then the new ones, which is how `localSheetId` counts until the tabs are arranged. */
  readonly sheets: DraftSheet[];
  /** The same sheets in the workbook's order, the removed ones where they stood. */
  tabs: readonly DraftSheet[];
  readonly styles: StyleTable;
  readonly strings: StringTable;
  /** Formulas were moved, added or overwritten. */
  chainIsStale: boolean;
  resultsAreStale: boolean;
}

export function draftSheet(
  sheet: Pick<PackageSheet, "id" | "kind" | "path" | "xml" | "name">,
  entry: XmlNode,
  formerName?: string,
): DraftSheet {
  const { id, kind, path, xml, name } = sheet;
  return {
    id,
    kind,
    path,
    xml,
    name,
    formerName,
    entry,
    frame: frameNode(xml),
    removed: false,
    shifts: [],
    rewrites: [],
    rows: new Map(),
    cells: new RowChanges(),
    fills: new AreasByRow(),
    hasSpills: false,
  };
}

export const cellsPlaceholder = ({ prefix, dataStart, dataEnd }: SheetXml) =>
  dataStart < dataEnd ? `<${prefix}sheetData/>` : "";

function frameNode(xml: SheetXml): XmlNode {
  return XmlNode.parse(
    xml.bytes.toString("utf8", 0, xml.dataStart) + cellsPlaceholder(xml) + xml.bytes.toString("utf8", xml.dataEnd),
  );
}

export function beginDraft(opened: OpenedWorkbook): Draft {
  const { workbookPath: bookPath, workbook, strings } = opened.package;
  const parts = new DraftParts(
    opened.package.parts,
    workbook.attrs().some(([, value]) => value.includes("purl.oclc.org/ooxml/spreadsheetml")),
    pathsOfRemoved(opened.former),
  );
  const book = parts.tree(bookPath);
  const entries = book.ensure("sheets").all("sheet");
  const sheets = opened.package.sheets.map((sheet, at) =>
    draftSheet(sheet, entries[at] ?? refuse("The list of sheets is damaged."), sheet.name),
  );
  return {
    opened,
    parts,
    bookPath,
    book,
    sheets,
    tabs: sheets,
    styles: new StyleTable(parts, bookPath, opened.file.styles),
    strings: new StringTable(parts, bookPath, strings),
    chainIsStale: false,
    resultsAreStale: false,
  };
}

export function sheetOf(draft: Draft, id: string): DraftSheet {
  return draft.sheets.find((sheet) => sheet.id === id) ?? refuse(`The workbook has no sheet "${id}".`);
}

/** Sheets that are a chart or a dialog hold none. */
export const hasCells = ({ xml }: DraftSheet) => xml.dataStart < xml.dataEnd;

export function worksheetOf(draft: Draft, id: string): DraftSheet {
  const sheet = sheetOf(draft, id);
  return hasCells(sheet) ? sheet : refuse(`The sheet "${sheet.name}" has no cells.`);
}

/** In the workbook's order, for references that reach from one sheet to another. */
export function renamingsOf({ tabs }: Draft): SheetRenaming[] {
  // No sheet can have the name by which a new one was known before.
  return tabs.map(({ id, formerName = `new/${id}`, name, removed }) => ({
    from: formerName,
    to: removed ? undefined : name,
  }));
}

/** A formula of a record as it is stored. It may have been written before a sheet got its new name, or after. */
export function incomingFormula(draft: Draft, formula: string): string {
  const stored = storedFormula(formula);
  if (draft.sheets.every(({ name, formerName = name, removed }) => name === formerName && !removed)) return stored;
  const isInUse = (name: string) => draft.sheets.some((sheet) => !sheet.removed && sheetNameMatches(name, sheet.name));
  return renameSheets(
    stored,
    renamingsOf(draft).map(({ from, to }) => ({ from, to: isInUse(from) ? from : to })),
  );
}

const MAX_FORMULA_TEXT = 255;

/**
 * A formula that people wrote for a rule or a name. What can't be one is kept as a text: over a single one, other programs
 * call the whole file damaged.
 */
export function incomingExpression(draft: Draft, written: string): string {
  const sound = soundFormula(written);
  return sound === undefined
    ? `"${written.slice(0, MAX_FORMULA_TEXT).replaceAll('"', '""')}"`
    : incomingFormula(draft, sound);
}
