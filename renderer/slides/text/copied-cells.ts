/** Cells that were copied from a table or a spreadsheet, and how they are pasted into a slide's table. */
import type { EditParagraph } from "../../../pptx-runtime/contract/index.ts";
import type { RenderSlide } from "../../../pptx-runtime/render/portable.ts";
import {
  afterEarlierEdits,
  api,
  type CellAddress,
  currentSlide,
  editor,
  editSlide,
  findNode,
  inOneStep,
  parseTabSeparated,
  toTabSeparated,
} from "../editor/index.ts";
import { t } from "./texts.ts";

export type CellTexts = readonly (readonly string[])[];

/**
 * The cells that were last copied in this window. They are recognised even if they are a single column, and keep their
 * line breaks.
 */
let copiedHere: { readonly text: string; readonly cells: CellTexts } | undefined;

/** Copies cells as tab-separated text, which spreadsheets understand. */
export async function putOnClipboard(cells: CellTexts): Promise<void> {
  const text = toTabSeparated(cells);
  await navigator.clipboard.writeText(text);
  copiedHere = cells.flat().length > 1 ? { text, cells } : undefined;
}

/** Reads the cells from copied text. Undefined if it isn't a block of cells. */
export function copiedCells(text: string): CellTexts | undefined {
  if (text.replaceAll("\r\n", "\n") === copiedHere?.text) return copiedHere.cells;
  const rows = parseTabSeparated(text);
  const width = rows[0]?.length ?? 0;
  return width > 1 && rows.every(({ length }) => length === width) ? rows : undefined;
}

/** Builds a cell's new text in the format of its old one. */
const withNewText = (text: string): EditParagraph[] =>
  text.split("\n").map((line) => ({ srcPara: 0, runs: [{ text: line, srcRun: 0 }] }));

/** Writes texts into the cells from `at` on. The table grows if it is too small. */
export function fillCells(sourceId: string, at: CellAddress, texts: CellTexts): Promise<void> {
  return afterEarlierEdits(() => inOneStep(() => writeCells(sourceId, at, texts)));
}

/** Writes texts into cells. This is part of a step of the history that the caller has begun. */
export async function writeCells(
  tableId: string,
  at: CellAddress,
  texts: CellTexts,
  paragraphsOf: (text: string, col: number) => EditParagraph[] = withNewText,
): Promise<void> {
  const table = findNode(currentSlide(editor.getState()), tableId);
  if (table?.type !== "table") return;
  const covered = new Set(table.cells.map(({ row, col }) => `${row}/${col}`));
  const [height, width] = [table.gridY.length - 1, table.gridX.length - 1];
  const written = await editSlide(async (slideIndex): Promise<RenderSlide | null> => {
    let sourceId = tableId;
    async function grow(kind: "insert-row" | "insert-col", size: number, wanted: number): Promise<void> {
      for (let index = size - 1; index < wanted - 1; index++) {
        const grown = await api.tableStructure({ slideIndex, sourceId, kind, index });
        if (!grown) throw new Error(t.noNewRow());
        sourceId = grown.sourceId;
      }
    }
    await grow("insert-row", height, at.row + texts.length);
    await grow("insert-col", width, at.col + (texts[0]?.length ?? 0));
    const cells = texts.flatMap((row, down) =>
      row.map((text, right) => ({
        sourceId,
        cell: { row: at.row + down, col: at.col + right },
        paragraphs: paragraphsOf(text, right),
      })),
    );
    // Cells that are covered by a merged one show no text.
    const shown = cells.filter(
      ({ cell: { row, col } }) => row >= height || col >= width || covered.has(`${row}/${col}`),
    );
    return api.editTexts({ slideIndex, texts: shown });
  });
  if (!written) throw new Error(t.notWritten());
}
