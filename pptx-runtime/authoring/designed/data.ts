/** Builds charts and tables in a template pack's colours. */
import { mixColors } from "../../../ooxml/drawing/portable.ts";
import { clamp, EMU_PER_PX, sumOf } from "../../../shared/index.ts";
import { TOTAL } from "../../analysis/index.ts";
import type { OpRecord } from "../../ops/index.ts";
import type { PxRect } from "../../render/index.ts";
import type { BlockOf } from "../blocks/content-block.ts";
import { captionOf, fitBesideEachOther, isColoredByCategory, numericColumns } from "../blocks/data-blocks.ts";
import { fitTable } from "../blocks/table-fit.ts";
import { box, type Sheet } from "./drawing.ts";
import type { Piece } from "./piece.ts";

const CAPTION = { size: 18, height: 34 };
const PT_PER_PX = 0.75;
/** A table's type grows with the room for each of its rows. */
const TABLE_SIZES = { least: 20, most: 26, perRow: 0.3 };
/** Rows with room to spare grow up to this height. */
const AIRY_ROW = 112;
/** The strength of the colour of bars that the page's title doesn't mention. */
const PALE = 0.38;

function below({ x, y, w, h }: PxRect, height: number): PxRect {
  return { x, y: y + height, w, h: h - height };
}

function captionOps(sheet: Sheet, room: PxRect, caption: string | undefined): OpRecord[] {
  const line = { text: caption ?? "", size: CAPTION.size, isBold: true, color: sheet.palette.quiet };
  return caption ? [box(sheet, { ...room, h: CAPTION.height }, [line])] : [];
}

/** Areas of several series would hide each other, and are drawn as lines. */
export function isAreaDrawnAsLines({ chartKind, series }: BlockOf<"chart">): boolean {
  return chartKind === "area" && series.length > 1;
}

/** Builds a chart. Bars whose category the page's title mentions are highlighted. */
export function chartPiece(sheet: Sheet, chart: BlockOf<"chart">, pageTitle: string): Piece {
  const { slideIndex, palette } = sheet;
  const { chartKind, categories, series } = chart;
  const caption = captionOf(chart);
  const kind = isAreaDrawnAsLines(chart) ? "line" : chartKind;
  const named = categories.map((category) => pageTitle.includes(category));
  const isSingled = series.length === 1 && named.includes(true) && named.includes(false);
  const pale = mixColors(palette.accent, PALE, palette.ground);
  const marks = (count: number) => Array.from({ length: count }, (_, at) => palette.marks[at % palette.marks.length]);
  const colors = isColoredByCategory(kind)
    ? { pointColors: [marks(categories.length)] }
    : kind === "bar" && isSingled
      ? { pointColors: [named.map((isNamed) => (isNamed ? palette.accent : pale))] }
      : { seriesColors: marks(series.length) };
  const isLabelled = kind === "line" ? series.length === 1 : kind !== "area" && series.length * categories.length <= 16;
  const gapWidthPct = categories.length > 4 ? 60 : 110;
  return {
    least: 240,
    ideal: 400,
    most: 640,
    draw(room) {
      const plot = caption ? below(room, CAPTION.height) : room;
      const inEmu = { cx: plot.w * EMU_PER_PX, cy: plot.h * EMU_PER_PX };
      const hasLabels = isLabelled && (kind !== "bar" || fitBesideEachOther(chart, inEmu, gapWidthPct));
      return [
        ...captionOps(sheet, room, caption),
        {
          op: "addChart",
          target: { slide: slideIndex },
          themed: true,
          kind,
          categories,
          series,
          offset: { x: plot.x, y: plot.y, cx: plot.w, cy: plot.h },
          dataLabels: hasLabels,
          gridlines: kind === "bar" && !hasLabels,
          legendPos: isColoredByCategory(kind) || series.length > 1 ? "b" : "none",
          gapWidthPct,
          textColor: palette.quiet,
          ...colors,
        },
      ];
    },
  };
}

export function tablePiece(sheet: Sheet, { headers, rows, caption }: BlockOf<"table">): Piece {
  const { slideIndex, palette } = sheet;
  const texts = [headers, ...rows];
  const isNumeric = numericColumns({ headers, rows });
  // Right-aligned numbers would run into a column of text that follows them, and are centred.
  const numberAlign = isNumeric.some((is, col) => is && isNumeric[col + 1] === false) ? "center" : "right";
  const isStrong = palette.cards === "headed" || palette.cards === "filled" || palette.cards === "barred";
  const head = isStrong ? palette.accent : palette.soft;
  const top = caption ? CAPTION.height : 0;
  return {
    least: top + texts.length * 34,
    ideal: top + texts.length * 54,
    most: top + texts.length * AIRY_ROW,
    draw(room) {
      const place = caption ? below(room, CAPTION.height) : room;
      const { least, most, perRow } = TABLE_SIZES;
      const size = clamp((perRow * place.h) / texts.length, least, most);
      const emu = (px: number) => Math.round(px * EMU_PER_PX);
      const fitted = fitTable(
        texts,
        { x: emu(place.x), y: emu(place.y), cx: emu(place.w), cy: emu(place.h) },
        { wantedPt: size * PT_PER_PX },
      );
      const px = (length: number) => length / EMU_PER_PX;
      const heights = fitted.rowHeights.map(px);
      const spare = Math.max(0, place.h - sumOf(heights)) / texts.length;
      const rowHeights = heights.map((height) => Math.max(height, Math.min(AIRY_ROW, height + spare)));
      const cells = texts.map((row, at) =>
        row.map((text, col) => [
          {
            runs: [
              {
                text,
                fontSize: fitted.fontSize / PT_PER_PX,
                color: at === 0 ? palette.on(head) : col === 0 ? palette.strong : palette.text,
                bold: at === 0 || col === 0 || TOTAL.test(row[0] ?? ""),
              },
            ],
            align: isNumeric[col] ? numberAlign : "left",
          },
        ]),
      );
      return [
        ...captionOps(sheet, room, caption),
        {
          op: "addTable",
          target: { slide: slideIndex },
          themed: true,
          rows: texts.length,
          cols: headers.length,
          offset: { x: place.x, y: place.y, cx: px(fitted.offset.cx), cy: sumOf(rowHeights) },
          colWidths: fitted.colWidths.map(px),
          rowHeights,
          cells,
          style: {
            header: { fill: head, text: palette.on(head), bold: true },
            body: { fill: palette.ground, text: palette.text },
            border: { color: palette.line, width: 1, mode: "horizontal" },
          },
        },
      ];
    },
  };
}
