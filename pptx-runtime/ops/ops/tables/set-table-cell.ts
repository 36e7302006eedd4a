/** Replaces the text of one cell. */
import { z } from "zod";
import { compact } from "../../../../shared/index.ts";
import {
  dressTableColumn,
  editTableCellText,
  ensureRunLinkRels,
  type ParagraphModel,
  type ParagraphOrigin,
  type TableElement,
  withResourceCleanup,
} from "../../../file/index.ts";
import { isFiniteNumber, readField } from "../../fields.ts";
import { needs, refusal } from "../../guided-error.ts";
import { defineOp } from "../../op.ts";
import { applyEditParagraphs, paragraphOrigin } from "../edit-paragraphs.ts";
import { newRun, SENT_PARAGRAPHS, type SentParagraph, withSentFormat } from "../insert/new-paragraphs.ts";
import { readBeforeEdit, rereadPartLater, rereadText } from "../reread.ts";
import { resolveTable } from "./resolve-table.ts";

/** The column whose looks an empty one takes before its first text is written. Only the program itself sets this. */
const LIKE_COLUMN = z.object({ likeCol: z.int().optional() });

export const setTableCellOp = defineOp({
  scope: "slide",
  leavesUnread: true,
  buildsOnContent: true,
  setsColors: true,
  validate(op, ctx) {
    const table = resolveTable(ctx, op);
    const { row, col } = op;
    readBeforeEdit(ctx, table.el, `${row}/${col}`);
    if (!isFiniteNumber(row) || !isFiniteNumber(col) || !Array.isArray(op.paragraphs))
      throw needs(op, '"row", "col" and "paragraphs"');
    const { likeCol } = LIKE_COLUMN.parse(op);
    return { ...table, row, col, likeCol, sent: readField(op, "paragraphs", SENT_PARAGRAPHS) };
  },
  apply({ index, slide, el, row, col, likeCol, sent }, ctx, op) {
    const { opened } = ctx;
    if (likeCol !== undefined && dressTableColumn(slide, el.id, col, likeCol)) rereadText(opened, slide, el);
    const cell = el.rows[row]?.[col];
    const old = cell?.text?.paragraphs ?? [];
    const built = asPoints(old, sent).map((paragraph, position) => cellParagraph(old, paragraph, position));
    const paragraphs = built.map(({ paragraph }) => paragraph);
    const origins = built.map(({ origin }) => origin);
    const write = () => {
      ensureRunLinkRels(opened, index, paragraphs);
      return editTableCellText(slide, el.id, row, col, paragraphs, origins);
    };
    if (!cell || cell.merged || !withResourceCleanup(opened, slide, write))
      throw refusal(op, `cell (${row}, ${col}) does not exist on table "${el.id}"${coveringCell(el, row, col)}`);
    // The formats of new text depend on the old text and on the table's style, so the cell is read again.
    rereadPartLater(ctx, slide, el, `${row}/${col}`);
    return {};
  },
});

/** The cell that covers a position, which is the first cell of a merge. */
function coveringCell({ rows }: TableElement, row: number, col: number): string {
  for (const [top, cells] of rows.entries()) {
    const left = cells.findIndex(
      ({ merged, gridSpan = 1, rowSpan = 1 }, at) =>
        !merged && top <= row && row < top + rowSpan && at <= col && col < at + gridSpan,
    );
    if (left >= 0 && (top !== row || left !== col)) return `: it is part of the merged cell (${top}, ${left})`;
  }
  return "";
}

const TYPED_BULLET = /^\s*[•·▪●◦–—*-]\s+/;

/**
 * Makes each line of a text a point of its own if the cell has a list. Its bullets are also removed where they were
 * typed, since they would appear twice.
 */
function asPoints([first]: readonly ParagraphModel[], sent: readonly SentParagraph[]): readonly SentParagraph[] {
  if (first?.bullet?.type !== "char" || sent.some(({ bullet }) => bullet) || sent.some(continuesText)) return sent;
  return sent.flatMap((paragraph) => {
    const [run, another] = paragraph.runs;
    if (!run || another) return paragraph;
    return run.text
      .split("\n")
      .map((line) => ({ ...paragraph, runs: [{ ...run, text: line.replace(TYPED_BULLET, "") }] }));
  });
}

function cellParagraph(
  current: readonly ParagraphModel[],
  sent: SentParagraph,
  position: number,
): { paragraph: ParagraphModel; origin?: ParagraphOrigin } {
  const { srcPara = position, runs, align, level } = sent;
  const edit = compact({ srcPara, runs, align, level });
  const [continued] = continuesText(sent) ? applyEditParagraphs(current, [edit]) : [];
  if (!continued) return { paragraph: withSentFormat({ runs: runs.map(newRun) }, sent) };
  return { paragraph: withSentFormat(continued, sent), origin: paragraphOrigin(current, edit, position) };
}

/**
 * Tells whether a paragraph continues the old text. A new one only gets the cell's old format where it specifies none.
 */
function continuesText({ srcPara, runs }: SentParagraph): boolean {
  return srcPara !== undefined || runs.some(({ srcRun, link }) => srcRun !== undefined || link !== undefined);
}
