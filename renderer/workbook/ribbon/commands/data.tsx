import { SheetDataValidationModel } from "@univerjs/sheets-data-validation";
import { type CellArea, cellAddress } from "../../../../shared/workbook/index.ts";
import { defineMessages, type RibbonTab } from "../../../ui-kit/index.ts";
import { tablesWithHeadings } from "../../features/index.ts";
import { keepTyping } from "../../grid/index.ts";
import { openNewValidation, shownTable } from "../../grid-extensions/index.ts";
import { groupSelected, ungroupSelected } from "../../outline/index.ts";
import {
  ConsolidateDialog,
  consolidate,
  GoalSeekDialog,
  importCsvFromFile,
  openSubtotals,
  seekGoal,
  showSubtotalDetails,
} from "../../panels/index.ts";
import { activeCellOf, gridCommand, onSelection } from "../../view/index.ts";
import { controlFor, defineAction, defineCommand } from "../command.ts";
import { hasSelection, hasWorkbook, ON_CELLS_OF_FILE, type RibbonState, ribbonStore } from "../state.ts";
import { removeDuplicates } from "./duplicates.tsx";
import { SORT_GROUP } from "./sort-filter.ts";
import { refreshAll } from "./tables.tsx";
import { textToColumns } from "./text-to-columns.tsx";

const t = defineMessages({
  data: ["数据", "Data"],
  getData: ["获取数据", "Get Data"],
  importCsv: ["导入文本/CSV", "From Text/CSV"],
  dataTools: ["数据工具", "Data Tools"],
  validation: ["数据验证", "Data Validation"],
  validationSet: ["数据验证…", "Data Validation…"],
  validationManage: ["管理所有验证规则…", "Manage All Rules…"],
  validationClear: ["清除验证规则", "Clear Validation"],
  subtotal: ["分类汇总", "Subtotal"],
  subtotalNote: ["在每一组数据下面插入汇总行。", "Puts a total below each group of rows."],
  outline: ["分级显示", "Outline"],
  group: ["组合", "Group"],
  ungroup: ["取消组合", "Ungroup"],
  hideDetail: ["只显示汇总行", "Show Totals Only"],
  showDetail: ["显示明细数据", "Show Detail"],
  goalSeek: ["单变量求解", "Goal Seek"],
  goalSeekNote: ["求出让公式得到某个结果的数值。", "Finds the number with which a formula comes to a result."],
  consolidate: ["合并计算", "Consolidate"],
});

/** Opens the list for the active cell: that of its validation rule or, for a heading, the column's filter. */
defineAction(
  "choices-open",
  onSelection((target, _, { lazyWorkbookRef }) => {
    const { runtime, api, workbook, sheet } = target;
    const state = lazyWorkbookRef.current;
    const cell = activeCellOf(target);
    const [row, column] = [cell.getRow(), cell.getColumn()];
    const place = { unitId: workbook.getId(), subUnitId: sheet.getSheetId() };
    const isHeading = ({ startRow, startColumn, endColumn }: CellArea) =>
      startRow === row && column >= startColumn && column <= endColumn;
    const filtered = sheet.getFilter()?.getRange().getRange();
    const tables = state && shownTable(state, sheet) ? tablesWithHeadings(state, sheet) : [];
    const table = tables.find(({ area }) => isHeading(area));
    if (table || (filtered && isHeading(filtered)))
      return api.executeCommand("sheet.operation.open-filter-panel", { ...place, col: column, table: table?.name });
    const rules = runtime.univer.__getInjector().get(SheetDataValidationModel);
    if (rules.getRuleByLocation(place.unitId, place.subUnitId, row, column))
      return api.executeCommand("sheet.operation.show-data-validation-dropdown", { ...place, row, column });
  }),
  { "Alt+ArrowDown": "" },
);

const showDetails = defineAction(
  "subtotal-details",
  onSelection(async (target, shown, context) => {
    await keepTyping(target.workbook);
    return showSubtotalDetails(context, target, shown === "show");
  }),
);

export const DATA_TAB: RibbonTab<RibbonState> = {
  id: "data",
  label: t.data,
  groups: [
    {
      id: "get-data",
      label: t.getData,
      icon: "import",
      items: [
        defineCommand("import-csv", {
          enabled: hasWorkbook,
          label: t.importCsv,
          icon: "import",
          run: (context) => importCsvFromFile(context),
        }),
        refreshAll,
      ],
    },
    SORT_GROUP,
    {
      id: "data-tools",
      label: t.dataTools,
      icon: "data",
      items: [
        textToColumns,
        removeDuplicates,
        {
          kind: "menu",
          label: t.validation,
          icon: "validation",
          enabled: hasSelection,
          items: [
            /** Opens the rule of the selected cells, or a new one. */
            defineCommand("validation-open", {
              label: t.validationSet,
              run: onSelection(async ({ runtime, api, workbook, range }) => {
                await keepTyping(workbook);
                const ruleId = range.getDataValidation()?.rule.uid;
                return ruleId
                  ? api.executeCommand("data-validation.operation.open-validation-panel", { ruleId })
                  : openNewValidation(runtime);
              }),
            }),
            defineCommand("validation-manage", {
              label: t.validationManage,
              run: gridCommand("data-validation.operation.open-validation-panel", {}),
            }),
            defineCommand("validation-clear", {
              label: t.validationClear,
              run: onSelection(({ api, workbook, sheet, ranges }) =>
                api.executeCommand("sheets.command.clear-range-data-validation", {
                  unitId: workbook.getId(),
                  subUnitId: sheet.getSheetId(),
                  ranges,
                }),
              ),
            }),
          ],
        },
        defineCommand("consolidate-open", {
          label: t.consolidate,
          icon: "consolidate",
          opens: ({ host, target, onClose }) => (
            <ConsolidateDialog
              context={host.commandContext()}
              destination={cellAddress(target.range.getRow(), target.range.getColumn())}
              consolidate={(request) => consolidate(host.commandContext(), target, request)}
              onClose={onClose}
            />
          ),
        }),
        {
          kind: "stack",
          items: [
            defineCommand("subtotal-open", {
              ...ON_CELLS_OF_FILE,
              label: t.subtotal,
              description: t.subtotalNote,
              icon: "tableRows",
              run: onSelection(openSubtotals),
            }),
            {
              kind: "menu",
              label: t.outline,
              icon: "table",
              enabled: ON_CELLS_OF_FILE.enabled,
              items: [
                defineCommand("outline-group", {
                  label: t.group,
                  keys: ["Alt+Shift+ArrowRight"],
                  gridKeys: ["Alt+Shift+ArrowRight"],
                  run: groupSelected,
                }),
                defineCommand("outline-ungroup", {
                  label: t.ungroup,
                  keys: ["Alt+Shift+ArrowLeft"],
                  gridKeys: ["Alt+Shift+ArrowLeft"],
                  run: ungroupSelected,
                }),
                "separator",
                controlFor(showDetails, { choice: "hide", label: t.hideDetail }),
                controlFor(showDetails, { choice: "show", label: t.showDetail }),
              ],
            },
            defineCommand("goal-seek-open", {
              ...ON_CELLS_OF_FILE,
              label: t.goalSeek,
              description: t.goalSeekNote,
              icon: "calculator",
              opens: ({ host, target, onClose }) => (
                <GoalSeekDialog
                  context={host.commandContext()}
                  formulaCell={ribbonStore.getState().activeCell}
                  seek={(request) => seekGoal(host.commandContext(), target, request)}
                  onClose={onClose}
                />
              ),
            }),
          ],
        },
      ],
    },
  ],
};
