/** Converts formats between the grid's records and those of a save. */
import {
  BooleanNumber,
  ColorKit,
  getColorStyle,
  type IBorderData,
  type IBorderStyleData,
  type IColorStyle,
  type ITextDecoration,
  type ITextRotation,
  type Nullable,
  TextDecoration,
  WrapStrategy,
} from "@univerjs/core";
import { compact } from "../../../../shared/index.ts";
import {
  type CellStyle,
  EDITABLE_BORDER_STYLES,
  PLAIN_STYLE,
  type WorkbookStyleEdit,
} from "../../../../shared/workbook/index.ts";
import { fileFontFamily, gridFontFamily } from "../../fonts/index.ts";
import { type GridStyle, INDENT_STEP, toGridBorderStyle, toGridStyle } from "./grid-style.ts";

const HORIZONTAL = ["left", "center", "right", "justify", "distributed"] as const;
const VERTICAL = ["top", "center", "bottom"] as const;

/** The grid's values for a format. The conversion back uses this, so that the mapping is defined only once. */
const gridValueOf = (style: Partial<CellStyle>) => toGridStyle({ ...PLAIN_STYLE, ...style });

const HORIZONTAL_NAMES = new Map(HORIZONTAL.map((name) => [gridValueOf({ horizontalAlignment: name }).ht, name]));
const VERTICAL_NAMES = new Map(VERTICAL.map((name) => [gridValueOf({ verticalAlignment: name }).vt, name]));
const BORDER_NAMES = new Map(EDITABLE_BORDER_STYLES.map((name) => [toGridBorderStyle(name), name]));

const EDGES = [
  ["t", "borderTop"],
  ["b", "borderBottom"],
  ["l", "borderLeft"],
  ["r", "borderRight"],
] as const;

const isOn = (flag: Nullable<BooleanNumber>) => flag === BooleanNumber.TRUE;
const flagOf = (on: boolean) => (on ? BooleanNumber.TRUE : BooleanNumber.FALSE);

/** A colour as "#RRGGBB". Null if there is none. */
export function hexColor(color: Nullable<IColorStyle>): string | null {
  const text = getColorStyle(color);
  if (!text) return null;
  const { r, g, b, a = 1 } = new ColorKit(text).toRgb();
  if (a === 0) return null;
  return `#${[r, g, b].map((channel) => Math.round(channel).toString(16).padStart(2, "0")).join("")}`.toUpperCase();
}

/**
 * The rotation as files store it: 1 to 90 for upward text, 91 to 180 for downward text, and 255 for stacked letters.
 */
function rotationCode(rotation: Nullable<ITextRotation>): number {
  if (isOn(rotation?.v)) return 255;
  const degrees = Math.max(-90, Math.min(90, Math.round(rotation?.a ?? 0)));
  return degrees > 0 ? 90 + degrees : Math.abs(degrees);
}

function edgeEdit(edge: Nullable<IBorderStyleData>): NonNullable<WorkbookStyleEdit["borderTop"]> | null {
  const style = edge && BORDER_NAMES.get(edge.s);
  const color = style && hexColor(edge.cl);
  return style ? { style, ...(color && { color }) } : null;
}

function borderEdits(borders: Nullable<IBorderData>): WorkbookStyleEdit {
  const edits: WorkbookStyleEdit = {};
  for (const [key, name] of EDGES) if (!borders || key in borders) edits[name] = edgeEdit(borders?.[key]);
  if (borders && !("tl_br" in borders || "bl_tr" in borders)) return edits;
  // Files have one style for both diagonals.
  const [down, up] = [edgeEdit(borders?.tl_br), edgeEdit(borders?.bl_tr)];
  return { ...edits, borderDiagonal: down ?? up, diagonalDown: down !== null, diagonalUp: up !== null };
}

function underlineEdit(line: Nullable<ITextDecoration>): WorkbookStyleEdit {
  if (!isOn(line?.s)) return { underline: false };
  return { underline: true, underlineStyle: line?.t === TextDecoration.DOUBLE ? "double" : "single" };
}

const MAX_FONT_SIZE = 409;

/** The changes that a record of the grid makes. A removed property has its default value in the file. */
export function gridStyleToEdit(style: GridStyle): WorkbookStyleEdit {
  const { ff, fs, bl, it, ul, st, cl, bg, ht, vt, tb, tr, pd, n, bd, locked, hidden, shrinks } = style;
  return compact<WorkbookStyleEdit>({
    fontFamily: ff ? fileFontFamily(ff) : undefined,
    fontSize: fs ? Math.min(fs, MAX_FONT_SIZE) : undefined,
    bold: "bl" in style ? isOn(bl) : undefined,
    italic: "it" in style ? isOn(it) : undefined,
    ...("ul" in style && underlineEdit(ul)),
    strikethrough: "st" in style ? isOn(st?.s) : undefined,
    fontColor: "cl" in style ? hexColor(cl) : undefined,
    fillColor: "bg" in style ? hexColor(bg) : undefined,
    horizontalAlignment: "ht" in style ? (HORIZONTAL_NAMES.get(ht) ?? null) : undefined,
    verticalAlignment: "vt" in style ? (VERTICAL_NAMES.get(vt) ?? "bottom") : undefined,
    wrapText: "tb" in style ? tb === WrapStrategy.WRAP : undefined,
    textRotation: "tr" in style ? rotationCode(tr) : undefined,
    indent: "pd" in style ? indentSteps(pd?.l) : undefined,
    numberFormat: "n" in style ? n?.pattern || "General" : undefined,
    ...("bd" in style && borderEdits(bd)),
    protectionLocked: "locked" in style ? locked !== BooleanNumber.FALSE : undefined,
    shrinkToFit: "shrinks" in style ? isOn(shrinks) : undefined,
    protectionHidden: "hidden" in style ? isOn(hidden) : undefined,
  });
}

export function indentSteps(padding = 0): number {
  return Math.min(250, Math.max(0, Math.round(padding / INDENT_STEP)));
}

function gridEdge(edge: NonNullable<WorkbookStyleEdit["borderTop"]>): IBorderStyleData {
  return { s: toGridBorderStyle(edge.style), cl: { rgb: edge.color ?? "#000000" } };
}

export function styleEditToGridStyle(edit: WorkbookStyleEdit): GridStyle {
  const borders: IBorderData = {};
  for (const [key, name] of EDGES) {
    const edge = edit[name];
    if (edge !== undefined) borders[key] = edge && gridEdge(edge);
  }
  const { borderDiagonal: diagonal, diagonalDown, diagonalUp } = edit;
  if (diagonal !== undefined) {
    borders.tl_br = diagonal && diagonalDown ? gridEdge(diagonal) : null;
    borders.bl_tr = diagonal && diagonalUp ? gridEdge(diagonal) : null;
  }
  const { horizontalAlignment, verticalAlignment, textRotation } = edit;
  const line = edit.underline ?? (edit.underlineStyle && true);
  return compact<GridStyle>({
    bl: edit.bold === undefined ? undefined : flagOf(edit.bold),
    it: edit.italic === undefined ? undefined : flagOf(edit.italic),
    ul:
      line === undefined
        ? undefined
        : compact<ITextDecoration>({
            s: flagOf(line),
            t: line && edit.underlineStyle === "double" ? TextDecoration.DOUBLE : undefined,
          }),
    st: edit.strikethrough === undefined ? undefined : { s: flagOf(edit.strikethrough) },
    ff: edit.fontFamily && gridFontFamily(edit.fontFamily),
    fs: edit.fontSize,
    cl: edit.fontColor == null ? edit.fontColor : { rgb: edit.fontColor },
    // An empty colour overrides the fill of the row or column. Without a value, that one would be visible.
    bg: edit.fillColor === undefined ? undefined : { rgb: edit.fillColor ?? "" },
    ht: horizontalAlignment && gridValueOf({ horizontalAlignment }).ht,
    vt: verticalAlignment && gridValueOf({ verticalAlignment }).vt,
    tb: edit.wrapText === undefined ? undefined : gridValueOf({ wrapText: edit.wrapText }).tb,
    tr: textRotation === undefined ? undefined : (gridValueOf({ textRotation }).tr ?? { a: 0 }),
    n: edit.numberFormat === undefined ? undefined : { pattern: edit.numberFormat },
    pd: edit.indent === undefined ? undefined : { l: edit.indent * INDENT_STEP },
    bd: Object.keys(borders).length > 0 ? borders : undefined,
    locked: edit.protectionLocked === undefined ? undefined : flagOf(edit.protectionLocked),
    shrinks: edit.shrinkToFit === undefined ? undefined : flagOf(edit.shrinkToFit),
    hidden: edit.protectionHidden === undefined ? undefined : flagOf(edit.protectionHidden),
  });
}

export { HORIZONTAL_NAMES, isOn, rotationCode, VERTICAL_NAMES };
