/** Replaces the text of one cell. */
import { compact } from "../../../../shared/index.ts";
import {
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
import { readBeforeEdit, rereadPartLater } from "../reread.ts";
import { resolveTable } from "./resolve-table.ts";

export const setTableCellOp = defineOp({
  name: "setTableCell",
  scope: "slide",
  leavesUnread: true,
  validate(op, ctx) {
    const table = resolveTable(ctx, op);
    const { row, col } = op;
    readBeforeEdit(ctx, table.el, `${row}/${col}`);
    if (!isFiniteNumber(row) || !isFiniteNumber(col) || !Array.isArray(op.paragraphs))
      throw needs(op, '"row", "col" and "paragraphs"');
    return { ...table, row, col, sent: readField(op, "paragraphs", SENT_PARAGRAPHS) };
  },
  apply({ index, slide, el, row, col, sent }, ctx, op) {
    const { opened } = ctx;
    const cell = el.rows[row]?.[col];
    const built = sent.map((paragraph, position) => cellParagraph(cell?.text?.paragraphs ?? [], paragraph, position));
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
