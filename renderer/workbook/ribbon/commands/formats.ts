/** How the selected cells look. While a text is being typed, the font commands act on what is selected in it. */
import { BorderStyleTypes, BorderType } from "@univerjs/core";
import { clamp } from "../../../../shared/index.ts";
import { EDITABLE_BORDER_STYLES, type WorkbookStyleEdit } from "../../../../shared/workbook/index.ts";
import { keepTyping } from "../../grid/index.ts";
import type { StyleSnapshot } from "../../journal/index.ts";
import { cellFormat, FONT_SIZES, numberFormatPresets, withDecimals } from "../../panels/index.ts";
import {
  activeCellOf,
  type CommandHandler,
  type CommandHandlers,
  coversColumns,
  type GridTarget,
  gridCommand,
  onSelection,
  type ViewCommandContext,
} from "../../view/index.ts";
import { applyStyle } from "./apply-style.ts";
import { CELL_STYLES } from "./cell-styles.ts";
import { mergeCells } from "./merge-cells.ts";
import { inOneStep } from "./one-step.ts";
import { protectCells } from "./protect-cells.ts";
import { makeRoomForNumbers } from "./room-for-numbers.ts";

const formatOf = (target: GridTarget) => cellFormat(target.sheet, activeCellOf(target));

/** With "on" or "off" it sets, else it turns what the active cell has. */
function toggle(property: "bold" | "italic" | "underline" | "strike", inText: string): CommandHandler {
  return onSelection((target, argument, context) => {
    if (target.workbook.isCellEditing()) return target.api.executeCommand(inText);
    const on = argument ? argument !== "off" : !formatOf(target)[property];
    const edit: WorkbookStyleEdit =
      property === "strike"
        ? { strikethrough: on }
        : property === "underline"
          ? { underline: on, ...(on && { underlineStyle: argument === "double" ? "double" : "single" }) }
          : { [property]: on };
    return applyStyle(context, edit);
  });
}

function setFont(inText: string, editOf: (argument: string) => WorkbookStyleEdit): CommandHandler {
  return onSelection((target, argument, context) => {
    const edit = editOf(argument);
    const [value] = Object.values(edit);
    return target.workbook.isCellEditing() ? target.api.executeCommand(inText, { value }) : applyStyle(context, edit);
  });
}

/** The next size that the list offers. */
function stepFont(step: 1 | -1): CommandHandler {
  return onSelection((target, _, context) => {
    const size = formatOf(target).fontSize ?? 11;
    const next = step > 0 ? FONT_SIZES.find((one) => one > size) : FONT_SIZES.findLast((one) => one < size);
    const fontSize = next ?? clamp(size + step, 1, 409);
    return target.workbook.isCellEditing()
      ? target.api.executeCommand("sheet.command.set-range-fontsize", { value: fontSize })
      : applyStyle(context, { fontSize });
  });
}

function style(editOf: (argument: string, format: StyleSnapshot) => WorkbookStyleEdit | undefined): CommandHandler {
  return onSelection(async (target, argument, context) => {
    if (target.workbook.isCellEditing()) await keepTyping(target.workbook);
    const edit = editOf(argument, formatOf(target));
    return edit && applyStyle(context, edit);
  });
}

const HORIZONTAL = ["left", "center", "right", "justify", "distributed"] as const;
const VERTICAL = { top: "top", middle: "center", center: "center", bottom: "bottom" } as const;

const BORDER_KINDS: Readonly<Record<string, BorderType>> = {
  none: BorderType.NONE,
  all: BorderType.ALL,
  outer: BorderType.OUTSIDE,
  inner: BorderType.INSIDE,
  top: BorderType.TOP,
  bottom: BorderType.BOTTOM,
  left: BorderType.LEFT,
  right: BorderType.RIGHT,
  horizontal: BorderType.HORIZONTAL,
  vertical: BorderType.VERTICAL,
};

const GRID_BORDERS: Readonly<Record<(typeof EDITABLE_BORDER_STYLES)[number], BorderStyleTypes>> = {
  thin: BorderStyleTypes.THIN,
  medium: BorderStyleTypes.MEDIUM,
  thick: BorderStyleTypes.THICK,
  dashed: BorderStyleTypes.DASHED,
  dotted: BorderStyleTypes.DOTTED,
  double: BorderStyleTypes.DOUBLE,
  hair: BorderStyleTypes.HAIR,
  dashDot: BorderStyleTypes.DASH_DOT,
  dashDotDot: BorderStyleTypes.DASH_DOT_DOT,
  mediumDashed: BorderStyleTypes.MEDIUM_DASHED,
  mediumDashDot: BorderStyleTypes.MEDIUM_DASH_DOT,
  mediumDashDotDot: BorderStyleTypes.MEDIUM_DASH_DOT_DOT,
  slantDashDot: BorderStyleTypes.SLANT_DASH_DOT,
};

/** `border:KIND:COLOUR:STYLE`; the last two may be left out. */
function setBorder(target: GridTarget, argument: string): void {
  const [kind = "", color = "#000000", styleName = "thin"] = argument.split(":");
  const type = BORDER_KINDS[kind];
  const edgeStyle = EDITABLE_BORDER_STYLES.find((one) => one === styleName);
  if (!type || !edgeStyle) return;
  target.api.syncExecuteCommand("sheet.command.set-border-basic", {
    unitId: target.workbook.getId(),
    subUnitId: target.sheet.getSheetId(),
    ranges: target.ranges,
    value: { type, color, style: kind === "none" ? BorderStyleTypes.NONE : GRID_BORDERS[edgeStyle] },
  });
}

/** A pattern, or the name of one of the offered formats. */
function setNumberFormat(target: GridTarget, argument: string, context: ViewCommandContext) {
  const pattern = numberFormatPresets.find(({ label }) => label === argument)?.pattern ?? argument;
  if (!pattern) return;
  // The grid's own way looks at each cell's value too, of which whole columns have mostly none.
  if (target.ranges.every((range) => coversColumns(target, range)))
    return applyStyle(context, { numberFormat: pattern });
  inOneStep(target, () => {
    for (const range of target.ranges) target.sheet.getRange(range).setNumberFormat(pattern);
    makeRoomForNumbers(target);
  });
}

const stepDecimals = (step: 1 | -1) =>
  onSelection((target, _, context) =>
    setNumberFormat(target, withDecimals(formatOf(target).numberFormat, step), context),
  );

export const FORMAT_COMMANDS: CommandHandlers = {
  bold: toggle("bold", "sheet.command.set-range-bold"),
  italic: toggle("italic", "sheet.command.set-range-italic"),
  underline: toggle("underline", "sheet.command.set-range-underline"),
  strike: toggle("strike", "sheet.command.set-range-stroke"),
  "font-family": setFont("sheet.command.set-range-font-family", (fontFamily) => ({ fontFamily })),
  "font-size": setFont("sheet.command.set-range-fontsize", (size) => ({ fontSize: clamp(Number(size) || 11, 1, 409) })),
  "font-color": setFont("sheet.command.set-range-text-color", (color) => ({
    fontColor: color === "none" ? null : color,
  })),
  "font-larger": stepFont(1),
  "font-smaller": stepFont(-1),
  fill: style((color) => ({ fillColor: color === "none" ? null : color })),
  border: onSelection(setBorder),
  align: style((name) => {
    const horizontalAlignment = HORIZONTAL.find((one) => one === name);
    return horizontalAlignment && { horizontalAlignment };
  }),
  valign: style((name) => {
    const found = Object.entries(VERTICAL).find(([one]) => one === name);
    return found && { verticalAlignment: found[1] };
  }),
  wrap: style((argument, format) => ({ wrapText: argument ? argument === "on" : !format.wrap })),
  rotate: style((degrees) => ({ textRotation: Number(degrees) || 0 })),
  indent: style((steps) => ({ indent: clamp(Number(steps) || 0, 0, 250) })),
  "indent-more": style((_, { indent }) => ({ indent: Math.min(indent + 1, 250) })),
  "indent-less": style((_, { indent }) => ({ indent: Math.max(indent - 1, 0) })),
  format: onSelection(setNumberFormat),
  "decimals-more": stepDecimals(1),
  "decimals-less": stepDecimals(-1),
  "cell-style": style((name) => CELL_STYLES.find(({ id }) => id === name)?.style),
  cellprot: onSelection(protectCells),
  merge: onSelection((target) => mergeCells(target, "all")),
  "merge-center": onSelection(async (target, _, context) => {
    if (await mergeCells(target, "all")) applyStyle(context, { horizontalAlignment: "center" });
  }),
  "merge-across": onSelection((target) => mergeCells(target, "horizontal")),
  unmerge: gridCommand("sheet.command.remove-worksheet-merge"),
};
