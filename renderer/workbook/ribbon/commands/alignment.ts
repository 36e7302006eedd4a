import { Dimension, RANGE_TYPE } from "@univerjs/core";
import { AddWorksheetMergeCommand, type IAddMergeCommandParams, RemoveWorksheetMergeCommand } from "@univerjs/sheets";
import { clamp } from "../../../../shared/index.ts";
import { isSameArea } from "../../../../shared/workbook/index.ts";
import { confirm, defineMessages, type RibbonGroup } from "../../../ui-kit/index.ts";
import { keepTyping, showUpTo, targetOf } from "../../grid/index.ts";
import { ROTATIONS } from "../../panels/index.ts";
import { type GridTarget, gridCommand, onSelection } from "../../view/index.ts";
import { controlFor, defineAction, defineCommand } from "../command.ts";
import type { RibbonState, WorkbookCommand } from "../state.ts";
import { applyStyle, style } from "./formats.ts";

const t = defineMessages({
  title: ["合并单元格", "Merge Cells"],
  losesCells: ["合并后只保留左上角单元格的内容，其余内容会被删除。", "Only the upper-left cell's content is kept."],
  alignment: ["对齐方式", "Alignment"],
  alignTop: ["顶端对齐", "Top Align"],
  alignMiddle: ["垂直居中", "Middle Align"],
  alignBottom: ["底端对齐", "Bottom Align"],
  alignLeft: ["左对齐", "Align Left"],
  alignCenter: ["居中", "Center"],
  alignRight: ["右对齐", "Align Right"],
  rotation: ["文字方向", "Orientation"],
  indentLess: ["减少缩进量", "Decrease Indent"],
  indentMore: ["增加缩进量", "Increase Indent"],
  wrap: ["自动换行", "Wrap Text"],
  mergeCenter: ["合并后居中", "Merge & Center"],
  mergeAcross: ["跨越合并", "Merge Across"],
  mergeCells: ["合并单元格", "Merge Cells"],
  unmerge: ["取消合并", "Unmerge Cells"],
});

/**
 * Merges cells, and returns whether it did. Only the first content of each merged area remains, so people are asked
 * first.
 */
async function mergeCells(
  { runtime, workbook, sheet, api, ranges }: GridTarget,
  kind: "all" | "horizontal",
): Promise<boolean> {
  await keepTyping(workbook);
  const areas = sheet.getSelection()?.getActiveRangeList() ?? [];
  const losesCells = areas.some((area) => {
    const rows = area.getRawValues();
    const isFilled = (value: unknown) => value !== null && value !== undefined && value !== "";
    return (kind === "all" ? [rows.flat()] : rows).some((cells) => cells.filter(isFilled).length > 1);
  });
  if (losesCells && !(await confirm({ title: t.title(), message: t.losesCells() }))) return false;
  // Rows and columns are added after the selection. If an area ends with the grid's last row or column, the grid treats
  // it as whole columns or rows.
  for (const { rangeType = RANGE_TYPE.NORMAL, endRow, endColumn } of ranges)
    if (rangeType === RANGE_TYPE.NORMAL) showUpTo(runtime, sheet, endRow + 1, endColumn + 1);
  const selections = ranges.filter(
    (range) => range.endColumn > range.startColumn || (kind === "all" && range.endRow > range.startRow),
  );
  if (selections.length === 0) return false;
  // The person has confirmed the merge already, so the grid's own question is skipped.
  const merging: IAddMergeCommandParams = { ...targetOf(sheet), selections, defaultMerge: true };
  if (kind === "horizontal") merging.value = Dimension.ROWS;
  return api.executeCommand(AddWorksheetMergeCommand.id, merging);
}

const HORIZONTAL = ["left", "center", "right", "justify", "distributed"] as const;
const VERTICAL = { top: "top", middle: "center", center: "center", bottom: "bottom" } as const;

const setHorizontal = defineAction(
  "align",
  style((name) => {
    const horizontalAlignment = HORIZONTAL.find((one) => one === name);
    return horizontalAlignment && { horizontalAlignment };
  }),
);
const setVertical = defineAction(
  "valign",
  style((name) => {
    const found = Object.entries(VERTICAL).find(([one]) => one === name);
    return found && { verticalAlignment: found[1] };
  }),
);
const rotate = defineAction(
  "rotate",
  style((degrees) => ({ textRotation: Number(degrees) || 0 })),
);
// The dialog for formatting cells sends this command. The ribbon only has single steps.
defineAction(
  "indent",
  style((steps) => ({ indent: clamp(Number(steps) || 0, 0, 250) })),
);

function align(choice: "left" | "center" | "right", label: () => string, icon: WorkbookCommand["icon"]) {
  const checked = (state: RibbonState) => state.selectionFormat?.horizontalAlignment === choice;
  return controlFor(setHorizontal, { choice, label, icon, checked });
}

function valign(choice: "top" | "center" | "bottom", label: () => string, icon: WorkbookCommand["icon"]) {
  const checked = (state: RibbonState) => state.selectionFormat?.verticalAlignment === choice;
  return controlFor(setVertical, { choice, label, icon, checked });
}

const mergeCenter = defineCommand("merge-center", {
  label: t.mergeCenter,
  icon: "mergeCells",
  checked: (state) => state.merged,
  run: onSelection(async (target, _, context) => {
    const { api, sheet, ranges } = target;
    // The button also splits merged cells.
    const isMerged = ranges.every((range) => sheet.getMergeData().some((merge) => isSameArea(merge.getRange(), range)));
    if (isMerged) return api.executeCommand(RemoveWorksheetMergeCommand.id);
    return (await mergeCells(target, "all")) && applyStyle(context, { horizontalAlignment: "center" });
  }),
});

export const ALIGNMENT_GROUP: RibbonGroup<RibbonState> = {
  id: "alignment",
  label: t.alignment,
  icon: "alignLeft",
  items: [
    {
      kind: "rows",
      rows: [
        [
          valign("top", t.alignTop, "anchorTop"),
          valign("center", t.alignMiddle, "anchorMiddle"),
          valign("bottom", t.alignBottom, "anchorBottom"),
          "separator",
          {
            kind: "menu",
            label: t.rotation,
            icon: "textDirection",
            enabled: (state) => state.activeCell !== "",
            items: ROTATIONS.map(({ value, label }) =>
              controlFor(rotate, {
                choice: value,
                label,
                checked: (state) => String(state.selectionFormat?.textRotation ?? 0) === value,
              }),
            ),
          },
        ],
        [
          align("left", t.alignLeft, "alignLeft"),
          align("center", t.alignCenter, "alignCenter"),
          align("right", t.alignRight, "alignRight"),
          "separator",
          defineCommand("indent-less", {
            label: t.indentLess,
            icon: "outdent",
            run: style((_, { indent }) => ({ indent: Math.max(indent - 1, 0) })),
          }),
          defineCommand("indent-more", {
            label: t.indentMore,
            icon: "indent",
            run: style((_, { indent }) => ({ indent: Math.min(indent + 1, 250) })),
          }),
        ],
      ],
    },
    {
      kind: "stack",
      items: [
        defineCommand("wrap", {
          label: t.wrap,
          icon: "wrapText",
          checked: (state) => state.selectionFormat?.wrap === true,
          run: style((argument, format) => ({ wrapText: argument ? argument === "on" : !format.wrap })),
        }),
        {
          kind: "split",
          command: mergeCenter,
          items: [
            mergeCenter,
            defineCommand("merge-across", {
              label: t.mergeAcross,
              run: onSelection((target) => mergeCells(target, "horizontal")),
            }),
            defineCommand("merge", { label: t.mergeCells, run: onSelection((target) => mergeCells(target, "all")) }),
            defineCommand("unmerge", {
              label: t.unmerge,
              icon: "splitCells",
              enabled: (state) => state.merged,
              run: gridCommand("sheet.command.remove-worksheet-merge"),
            }),
          ],
        },
      ],
    },
  ],
};
