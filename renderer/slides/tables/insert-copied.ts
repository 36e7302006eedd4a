/** Cells from a spreadsheet that become a table of their own. */
import type { EditParagraph } from "../../../pptx-runtime/contract/index.ts";
import { clamp } from "../../../shared/index.ts";
import { insertContent } from "../arrange/index.ts";
import {
  afterEarlierEdits,
  api,
  editor,
  FIT_WIDTH,
  inOneStep,
  selectWithKeys,
  setStatus,
  withIndexesIn,
} from "../editor/index.ts";
import { type CellTexts, writeCells } from "../text/index.ts";
import { t } from "./texts.ts";

/** Font sizes and lengths. At the slide's usual width, a pixel is a point. */
const FONT = { min: 8, usual: 18, lineHeight: 1.2, margins: 8 };
/** The limits of a column's width, in characters of the Latin alphabet. */
const TEXT_WIDTH = { min: 4, max: 36 };
const NUMBER = /^[-+(]?[\s¥￥$€£]*[\d.,]+\)?%?$/;

const widthOf = (text: string) => [...text].reduce((sum, char) => sum + (char > "\u2e7f" ? 2 : 1), 0);

/** Tells whether a column holds numbers. It is then aligned to the right, and its heading with it. */
function holdsNumbers(body: CellTexts, col: number): boolean {
  const written = body.map((row) => row[col]?.trim()).filter(Boolean);
  return written.length > 0 && written.every((text = "") => NUMBER.test(text));
}

/** The share of the width that each column needs for its longest text. */
function columnShares(texts: CellTexts): number[] {
  const needs = (texts[0] ?? []).map((_, col) =>
    clamp(Math.max(...texts.map((row) => widthOf(row[col] ?? ""))) + 2, TEXT_WIDTH.min, TEXT_WIDTH.max),
  );
  const sum = needs.reduce((total, need) => total + need, 0);
  return needs.map((need) => need / sum);
}

export function insertCopiedCells(texts: CellTexts): Promise<void> {
  const [rows, cols] = [texts.length, texts[0]?.length ?? 0];
  let [fontSize, width] = [FONT.usual, 0];
  const insert = () =>
    insertContent(
      ({ wPx, hPx }, isPlaceholder) => {
        const room = { wPx: isPlaceholder ? wPx : 0.8 * wPx, hPx: isPlaceholder ? hPx : 0.7 * hPx };
        fontSize = clamp(Math.floor((room.hPx / rows - FONT.margins) / FONT.lineHeight), FONT.min, FONT.usual);
        width = room.wPx;
        return { ...room, hPx: Math.min(room.hPx, rows * (fontSize * FONT.lineHeight + 2 * FONT.margins)) };
      },
      async (slideIndex, frame) => {
        const { slides } = editor.getState();
        const added = await api.addTable({ slideIndex, rows, cols, ...frame });
        for (const [col, share] of added ? columnShares(texts).entries() : [])
          await withIndexesIn(slides, () =>
            api.setTableColWidth({
              slideIndex,
              sourceId: added?.sourceId ?? "",
              col,
              wPx: share * width,
              ...FIT_WIDTH,
            }),
          );
        return added;
      },
    );
  const isNumeric = Array.from({ length: cols }, (_, col) => holdsNumbers(texts.slice(1), col));
  const paragraphsOf = (text: string, col: number): EditParagraph[] => [
    { runs: [{ text, fontSize }], ...(isNumeric[col] && { align: "right" }) },
  ];
  return afterEarlierEdits(() =>
    inOneStep(async () => {
      const added = await insert();
      if (!added) return;
      await writeCells(added.sourceId, { row: 0, col: 0 }, texts, paragraphsOf);
      selectWithKeys([added.sourceId]);
      editor.setState({ ribbonTab: "table" });
      setStatus(t.appStatusTableInserted({ rows, cols }));
    }),
  );
}
