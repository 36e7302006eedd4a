/** The plugins of the grid. Its toolbar is hidden, since the page has its own ribbon. */
import { UniverDataValidationPlugin } from "@univerjs/data-validation";
import { UniverDocsPlugin } from "@univerjs/docs";
import { UniverDocsUIPlugin } from "@univerjs/docs-ui";
import { UniverFormulaEnginePlugin } from "@univerjs/engine-formula";
import { UniverRenderEnginePlugin } from "@univerjs/engine-render";
import { UniverFindReplacePlugin } from "@univerjs/find-replace";
import { UniverSheetsPlugin } from "@univerjs/sheets";
import { UniverSheetsConditionalFormattingPlugin } from "@univerjs/sheets-conditional-formatting";
import { UniverSheetsConditionalFormattingUIPlugin } from "@univerjs/sheets-conditional-formatting-ui";
import { UniverSheetsDataValidationPlugin } from "@univerjs/sheets-data-validation";
import { UniverSheetsDataValidationUIPlugin } from "@univerjs/sheets-data-validation-ui";
import { UniverSheetsFilterPlugin } from "@univerjs/sheets-filter";
import { UniverSheetsFilterUIPlugin } from "@univerjs/sheets-filter-ui";
import { UniverSheetsFindReplacePlugin } from "@univerjs/sheets-find-replace";
import { CalculationMode, UniverSheetsFormulaPlugin } from "@univerjs/sheets-formula";
import { UniverSheetsFormulaUIPlugin } from "@univerjs/sheets-formula-ui";
import { UniverSheetsNotePlugin } from "@univerjs/sheets-note";
import { UniverSheetsNoteUIPlugin } from "@univerjs/sheets-note-ui";
import { UniverSheetsNumfmtPlugin } from "@univerjs/sheets-numfmt";
import { UniverSheetsNumfmtUIPlugin } from "@univerjs/sheets-numfmt-ui";
import { UniverSheetsSortPlugin } from "@univerjs/sheets-sort";
import { UniverSheetsSortUIPlugin } from "@univerjs/sheets-sort-ui";
import { UniverSheetsUIPlugin } from "@univerjs/sheets-ui";
import { UniverUIPlugin } from "@univerjs/ui";
import { type GridPreset, SHEETS_OPTIONS } from "../../grid/index.ts";
import "@univerjs/ui/facade";
import "@univerjs/docs-ui/facade";
import "@univerjs/engine-formula/facade";
import "@univerjs/sheets/facade";
import "@univerjs/sheets-ui/facade";
import "@univerjs/sheets-formula/facade";
import "@univerjs/sheets-formula-ui/facade";
import "@univerjs/sheets-numfmt/facade";
import "@univerjs/sheets-filter/facade";
import "@univerjs/sheets-sort/facade";
import "@univerjs/sheets-find-replace/facade";
import "@univerjs/sheets-data-validation/facade";
import "@univerjs/sheets-conditional-formatting/facade";
import "@univerjs/sheets-note/facade";

export function cellsPreset(container: HTMLElement): GridPreset {
  return {
    plugins: [
      UniverRenderEnginePlugin,
      UniverFormulaEnginePlugin,
      [
        UniverUIPlugin,
        { container, header: true, toolbar: false, footer: true, contextMenu: false, disableAutoFocus: true },
      ],
      UniverDocsPlugin,
      UniverDocsUIPlugin,
      [UniverSheetsPlugin, SHEETS_OPTIONS],
      [
        UniverSheetsUIPlugin,
        {
          formulaBar: true,
          footer: { menus: false, zoomSlider: false, statisticBar: false },
          disableAutoFocus: true,
          disableForceStringAlert: true,
        },
      ],
      // Nothing is computed at the start. The file's results are shown until one of their inputs changes.
      [UniverSheetsFormulaPlugin, { initialFormulaComputing: CalculationMode.NO_CALCULATION }],
      UniverSheetsFormulaUIPlugin,
      UniverSheetsNumfmtPlugin,
      UniverSheetsNumfmtUIPlugin,
    ],
  };
}

export const toolsPreset: GridPreset = {
  plugins: [
    UniverDataValidationPlugin,
    UniverSheetsDataValidationPlugin,
    // The search box of the list would take the focus from the cell that is being edited.
    [UniverSheetsDataValidationUIPlugin, { showSearchOnDropdown: false }],
    UniverSheetsConditionalFormattingPlugin,
    UniverSheetsConditionalFormattingUIPlugin,
    UniverSheetsFilterPlugin,
    UniverSheetsFilterUIPlugin,
    UniverSheetsSortPlugin,
    UniverSheetsSortUIPlugin,
    UniverFindReplacePlugin,
    UniverSheetsFindReplacePlugin,
    UniverSheetsNotePlugin,
    UniverSheetsNoteUIPlugin,
  ],
};
