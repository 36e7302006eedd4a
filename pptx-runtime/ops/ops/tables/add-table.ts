/** Adds a table with its sizes, texts and looks. */
import { z } from "zod";
import { compact } from "../../../../shared/index.ts";
import {
  addTable,
  type CompiledTableStyle,
  compileTableStyle,
  elementById,
  ensureRunLinkRels,
  NEUTRAL_TABLE_STYLE,
  type ParagraphModel,
  setTableColWidth,
  setTableRowHeight,
  TABLE_STYLE_PRESETS,
  type TableStyleSpec,
} from "../../../file/index.ts";
import { emuRect, isFiniteNumber, readField } from "../../fields.ts";
import { GuidedError, needs, refusal } from "../../guided-error.ts";
import { defineOp, type OpRecord } from "../../op.ts";
import { FILE_NUMBER } from "../../ranges.ts";
import { resolveSlide } from "../../targets.ts";
import { NEW_PARAGRAPHS } from "../insert/new-paragraphs.ts";
import { rereadElement } from "../reread.ts";
import { PRESET_NAMES, restyleTable, restylingFor } from "./table-look.ts";

const NEUTRAL_STYLE_NOTICE =
  "No style was given, so the table has a neutral one. Give style, or a styleName, to match the deck.";

/**
 * The maximum number of cells, which is far more than a slide can show. Otherwise, two numbers could request more than
 * fit into memory.
 */
const MAX_CELLS = 10_000;

const LENGTHS = z.array(FILE_NUMBER).default([]);
const CELLS = z.array(z.array(NEW_PARAGRAPHS));

export const addTableOp = defineOp({
  scope: "slide",
  setsColors: true,
  validate(op, ctx) {
    const { index } = resolveSlide(ctx, op);
    const offset = emuRect(op, "offset");
    const { rows, cols } = op;
    if (!isFiniteNumber(rows) || !isFiniteNumber(cols) || rows < 1 || cols < 1)
      throw needs(op, '"rows" and "cols" (>= 1)');
    if (rows * cols > MAX_CELLS) throw refusal(op, `"rows" × "cols" must not exceed ${MAX_CELLS} cells`);
    const cells = readCells(op, rows, cols);
    const sizes = { colWidths: readField(op, "colWidths", LENGTHS), rowHeights: readField(op, "rowHeights", LENGTHS) };
    const { look, style } = readLook(op);
    return { index, spec: compact({ rows, cols, offset, style, cells }), sizes, look };
  },
  apply({ index, spec, sizes, look }, { opened }, op) {
    ensureRunLinkRels(opened, index, spec.cells.flat(2));
    const added = addTable(opened, index, spec);
    const el = added && elementById(added.slide, added.elementId);
    if (!added || !el) throw refusal(op, "the table could not be inserted");
    const { slide } = added;
    for (const [col, width] of sizes.colWidths.entries()) {
      if (!setTableColWidth(slide, el.id, col, width)) throw refusal(op, `could not set colWidths[${col}]`);
    }
    for (const [row, height] of sizes.rowHeights.entries()) {
      if (!setTableRowHeight(slide, el.id, row, height)) throw refusal(op, `could not set rowHeights[${row}]`);
    }
    if (!restyleTable(opened, slide, el.id, restylingFor(look)))
      throw refusal(op, "the table rejected its requested style");
    const notice = op.style === undefined && op.styleName === undefined ? NEUTRAL_STYLE_NOTICE : undefined;
    return compact({ created: [rereadElement(opened, { index, slide, el }).id], notice });
  },
});

function readCells(op: OpRecord, rows: number, cols: number): ParagraphModel[][][] {
  const { cells } = op;
  if (cells === undefined) return [];
  if (!Array.isArray(cells) || cells.length !== rows)
    throw new GuidedError('op "addTable" cells must contain exactly one row for every table row.');
  const malformed = cells.findIndex((row) => !Array.isArray(row) || row.length !== cols || !row.every(Array.isArray));
  if (malformed < 0) return readField(op, "cells", CELLS);
  throw new GuidedError(
    `op "addTable" cells row ${malformed} must contain exactly ${cols} paragraph arrays: cells is rows × cols × ` +
      'paragraphs, so each cell is [{runs:[{text:"x"}]}], not {runs} or a string.',
  );
}

function readLook(op: OpRecord): { look: CompiledTableStyle; style?: TableStyleSpec } {
  const { style, styleName } = op;
  if (styleName !== undefined && typeof styleName !== "string")
    throw new GuidedError('op "addTable" styleName must be a table-style preset name.');
  if (style !== undefined) {
    assertCompiles(style);
    if (styleName !== undefined) throw new GuidedError('op "addTable" accepts either style or styleName.');
    return { look: compileTableStyle(style), style };
  }
  const look = styleName === undefined ? compileTableStyle(NEUTRAL_TABLE_STYLE) : TABLE_STYLE_PRESETS.get(styleName);
  if (!look) throw refusal(op, `unknown styleName (${PRESET_NAMES})`);
  return { look };
}

function assertCompiles(style: unknown): asserts style is TableStyleSpec {
  compileTableStyle(style);
}
