import { BorderStyleTypes, BorderType } from "@univerjs/core";
import { EDITABLE_BORDER_STYLES } from "../../../../shared/workbook/index.ts";
import { defineMessages, type MenuEntry, type RibbonItem } from "../../../ui-kit/index.ts";
import { type GridTarget, onSelection } from "../../view/index.ts";
import { controlFor, defineAction, send } from "../command.ts";
import { hasSelection, type RibbonState, type WorkbookCommand } from "../state.ts";
import { formatCells } from "./format-cells.tsx";

const t = defineMessages({
  borders: ["边框", "Borders"],
  bottomBorder: ["下框线", "Bottom Border"],
  topBorder: ["上框线", "Top Border"],
  leftBorder: ["左框线", "Left Border"],
  rightBorder: ["右框线", "Right Border"],
  noBorder: ["无框线", "No Border"],
  allBorders: ["所有框线", "All Borders"],
  outerBorders: ["外侧框线", "Outside Borders"],
  thickOuterBorders: ["粗外侧框线", "Thick Outside Borders"],
  innerBorders: ["内部框线", "Inside Borders"],
  moreBorders: ["其他边框…", "More Borders…"],
});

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

/** Applies `border:KIND:COLOUR:STYLE`, where colour and style are optional. */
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

const draw = defineAction("border", onSelection(setBorder), {
  "Mod+Shift+Digit7": "outer",
  "Mod+Shift+Minus": "none",
  "Cmd+Alt+Digit0": "outer",
  "Cmd+Alt+Minus": "none",
});
/** A command for one kind of border, drawn in the colour that was picked last. */
function border(kind: string, label: () => string, line = "thin"): WorkbookCommand {
  return {
    id: `${draw.id}:${kind}:${line}`,
    label,
    enabled: hasSelection,
    run: ({ lastColors }) => send(draw, `${kind}:${lastColors.border}:${line}`),
  };
}
const bottomBorder = border("bottom", t.bottomBorder);
const BORDERS: readonly MenuEntry<RibbonState>[] = [
  bottomBorder,
  border("top", t.topBorder),
  border("left", t.leftBorder),
  border("right", t.rightBorder),
  "separator",
  border("none", t.noBorder),
  border("all", t.allBorders),
  border("outer", t.outerBorders),
  border("outer", t.thickOuterBorders, "thick"),
  border("inner", t.innerBorders),
  "separator",
  controlFor(formatCells, { label: t.moreBorders, icon: "options" }),
];

export const bordersMenu: RibbonItem<RibbonState> = {
  kind: "split",
  command: { ...bottomBorder, label: t.borders, icon: "borders" },
  items: BORDERS,
};
