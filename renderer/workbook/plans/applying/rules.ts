/** Operations on filters, rules, links and notes. */
import { areasTouch } from "../../../../shared/workbook/index.ts";
import {
  addConditionalFormatOp,
  applyDataValidationOp,
  applyHyperlinkOp,
  clearConditionalFormats,
  filteredTexts,
  setCellNote,
  setFilterCriteria,
} from "../../features/index.ts";
import { tablesOf } from "../../formulas/index.ts";
import { makeRoom, roomFor } from "../../grid/index.ts";
import { areaOf } from "../range-checks.ts";
import { TABLE_FILTER } from "../readiness.ts";
import { cellAt } from "./cells.ts";
import { changeJournal, type Executors, type PlanTarget, sheetOf } from "./target.ts";

/** Waits until the grid has the file's rules of a sheet, since a save writes all rules of a changed sheet. */
async function needFileRules(
  target: PlanTarget,
  sheetId: string,
  kind: "conditional formats" | "data-validation rules",
): Promise<void> {
  const { file, flags, appliedCfSheets, appliedDvSheets } = target.state;
  const inGrid = kind === "conditional formats" ? appliedCfSheets : appliedDvSheets;
  const isKnown = () => flags.preloadComplete || inGrid.has(sheetId) || !file.sheets.some(({ id }) => id === sheetId);
  if (isKnown()) return;
  await target.load(sheetId, areaOf("A1"));
  target.assertCurrent();
  if (!isKnown())
    throw new Error(`This sheet's ${kind} are still being indexed — retry after workbook indexing completes.`);
}

const LISTED = 10;

const listed = (texts: readonly string[]) =>
  texts
    .slice(0, LISTED)
    .map((text) => JSON.stringify(text))
    .join(", ") + (texts.length > LISTED ? ", …" : "");

export const RULE_EXECUTORS = {
  set_filter(target, { sheetId, range }) {
    const sheet = sheetOf(target, sheetId);
    sheet.getFilter()?.remove();
    if (!roomFor(sheet, areaOf(range)).createFilter()) throw new Error(`No filter could be set on ${range}.`);
  },

  clear_filter(target, { sheetId }) {
    const sheet = sheetOf(target, sheetId);
    const filter = sheet.getFilter();
    const range = filter?.getRange().getRange();
    const isOfTable = tablesOf(target.state).some(
      ({ sheetName, area }) => sheetName === sheet.getSheetName() && range && areasTouch(area, range),
    );
    if (isOfTable) throw new Error(TABLE_FILTER);
    filter?.remove();
  },

  set_filter_criteria(target, { sheetId, column, values }) {
    const sheet = sheetOf(target, sheetId);
    setFilterCriteria(sheet, column, values && { values });
    if (!values) return;
    const shown = filteredTexts(sheet, column);
    const missing = values.filter((value) => !shown.has(value));
    if (missing.length > 0)
      target.findings.push(
        `Column ${column} has no cell that shows ${listed(missing)}, so the filter finds no row by that. It shows ${listed([...shown])}.`,
      );
  },

  async add_conditional_format(target, op) {
    await needFileRules(target, op.sheetId, "conditional formats");
    addConditionalFormatOp(sheetOf(target, op.sheetId), op);
  },

  async clear_conditional_formats(target, { sheetId }) {
    await needFileRules(target, sheetId, "conditional formats");
    const change = clearConditionalFormats(target.state, sheetOf(target, sheetId));
    if (change) changeJournal(target, change);
  },

  async set_data_validation(target, op) {
    await needFileRules(target, op.sheetId, "data-validation rules");
    applyDataValidationOp(target.runtime, sheetOf(target, op.sheetId), op);
  },

  set_hyperlink(target, op) {
    const sheet = sheetOf(target, op.sheetId);
    makeRoom(sheet, areaOf(op.address));
    applyHyperlinkOp(target.runtime, target.state, sheet, op, target.publishEdits);
  },

  set_note(target, { sheetId, address, text }) {
    const sheet = sheetOf(target, sheetId);
    makeRoom(sheet, areaOf(address));
    setCellNote(target.runtime, sheet, cellAt(address), text);
  },
} satisfies Partial<Executors>;
