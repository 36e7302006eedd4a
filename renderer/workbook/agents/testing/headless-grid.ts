/** The grid without its user interface, for tests without a browser. */
import { LocaleService, LocaleType, LogLevel, Univer } from "@univerjs/core";
import { FUniver } from "@univerjs/core/facade";
import { UniverFormulaEnginePlugin } from "@univerjs/engine-formula";
import { FontCache, UniverRenderEnginePlugin } from "@univerjs/engine-render";
import { UniverSheetsPlugin } from "@univerjs/sheets";
import { UniverSheetsConditionalFormattingPlugin } from "@univerjs/sheets-conditional-formatting";
import { UniverSheetsDataValidationPlugin } from "@univerjs/sheets-data-validation";
import { UniverSheetsFilterPlugin } from "@univerjs/sheets-filter";
import { UniverSheetsFormulaPlugin } from "@univerjs/sheets-formula";
import { UniverSheetsNotePlugin } from "@univerjs/sheets-note";
import { UniverSheetsNumfmtPlugin } from "@univerjs/sheets-numfmt";
import { UniverSheetsSortPlugin } from "@univerjs/sheets-sort";
import { followCommandedSheets } from "../../grid/commanded-sheets.ts";
import { historyOverride } from "../../grid/history.ts";
import { patchRowChanges } from "../../grid/rows-in-pieces.ts";
import { SHEETS_OPTIONS } from "../../grid/sheets-options.ts";
import "@univerjs/engine-formula/facade";
import "@univerjs/sheets/facade";
import "@univerjs/sheets-conditional-formatting/facade";
import "@univerjs/sheets-data-validation/facade";
import "@univerjs/sheets-filter/facade";
import "@univerjs/sheets-formula/facade";
import "@univerjs/sheets-note/facade";
import "@univerjs/sheets-numfmt/facade";
import "@univerjs/sheets-sort/facade";

export const LETTER_WIDTH = 10;

// There is no canvas for measuring text.
const HEIGHTS = { fontBoundingBoxAscent: 12, fontBoundingBoxDescent: 3 };
const DRAWN = { actualBoundingBoxAscent: 10, actualBoundingBoxDescent: 0 };
FontCache.getMeasureText = (text) => ({ ...HEIGHTS, ...DRAWN, width: LETTER_WIDTH * text.length });

export function createHeadlessGrid() {
  patchRowChanges();
  const univer = new Univer({
    override: historyOverride,
    locale: LocaleType.ZH_CN,
    // The template for the names of copied sheets. Without it, all copies would have the same name.
    locales: { [LocaleType.ZH_CN]: { sheets: { tabs: { sheetCopy: "(副本{0})" } } } },
    logLevel: LogLevel.WARN,
  });
  // A running calculation still reads the name of its progress a second later.
  const locales = univer.__getInjector().get(LocaleService);
  univer.onDispose(() => {
    locales.t = (key) => key;
  });
  univer.registerPlugin(UniverRenderEnginePlugin);
  univer.registerPlugin(UniverFormulaEnginePlugin);
  univer.registerPlugin(UniverSheetsPlugin, SHEETS_OPTIONS);
  univer.registerPlugin(UniverSheetsFormulaPlugin);
  univer.registerPlugin(UniverSheetsNumfmtPlugin);
  univer.registerPlugin(UniverSheetsFilterPlugin);
  univer.registerPlugin(UniverSheetsSortPlugin);
  univer.registerPlugin(UniverSheetsDataValidationPlugin);
  univer.registerPlugin(UniverSheetsConditionalFormattingPlugin);
  univer.registerPlugin(UniverSheetsNotePlugin);
  followCommandedSheets({ univer });
  return { univer, api: FUniver.newAPI(univer) };
}
