/** Draws a workbook or a document as a small picture, for the cards of the gallery. */
import { createBlankPptx } from "../../pptx-runtime/file/index.ts";
import type { OpRecord } from "../../pptx-runtime/ops/index.ts";
import { previewedGrid } from "../../renderer/previews/workbook/testing/previewed.ts";
import type { Frame } from "../../shared/slide-styles/index.ts";
import { coverOf, PAGE, paintPages } from "./painting.ts";
import { SERIES_COLORS, type WorkbookContent } from "./workbook-file.ts";

const offsetOf = ([x, y, cx, cy]: Frame) => ({ x, y, cx, cy });

const [INK, GREY, PAPER, DESK] = ["#1D2738", "#4E5661", "#FFFFFF", "#E9EDF3"];
const TABLE_TOP = 104;
const ROW_HEIGHT = 58;
/** The number of the table's rows that are shown above a chart. */
const ROWS_SHOWN = 5;
const LEFT = 40;
const WIDTH = PAGE.w - 2 * LEFT;
/** The width of a week's column, in characters. */
const WEEK_WIDTH = 5;

async function picture(ops: Parameters<typeof paintPages>[1][number]): Promise<Buffer> {
  const [page] = await paintPages(await createBlankPptx(), [ops]);
  if (!page) throw new Error("The presentation has no page");
  return coverOf(page);
}

/** Draws a workbook. Its formulas are calculated by the program. */
export async function workbookCover(
  { title, color, columns, calendar }: WorkbookContent,
  bytes: Uint8Array,
): Promise<Buffer> {
  const [sheet] = (await previewedGrid(bytes)).sheets;
  const model = sheet?.charts[0]?.model;
  const read: { readonly c: number; readonly t?: string }[][] = JSON.parse(sheet?.blocks[0] ?? "[]");
  const filled = read.slice(2).filter((row) => row.some(({ t }) => t));
  const rows = model ? filled.slice(0, ROWS_SHOWN) : filled;
  const chartTop = TABLE_TOP + ROWS_SHOWN * ROW_HEIGHT + 20;
  const characters = [...columns.map(({ width }) => width), ...(calendar?.heads ?? []).map(() => WEEK_WIDTH)];
  const unit = WIDTH / characters.reduce((sum, width) => sum + width, 0);
  const week = unit * WEEK_WIDTH;
  const weeksAt = LEFT + WIDTH - week * (calendar?.heads.length ?? 0);
  const fontSize = Math.min(22, 1.5 * unit);
  return picture([
    box([LEFT, 24, WIDTH, 72], [[title, 38, color, "bold"]]),
    {
      op: "addTable",
      rows: rows.length,
      cols: characters.length,
      offset: { x: LEFT, y: TABLE_TOP, cx: WIDTH, cy: ROW_HEIGHT * rows.length },
      colWidths: characters.map((width) => width * unit),
      rowHeights: rows.map(() => ROW_HEIGHT),
      cells: rows.map((row, at) =>
        characters.map((_, column) => {
          const text = row.find(({ c }) => c === column)?.t ?? "";
          return [{ runs: [{ text, fontSize, color: at === 0 ? PAPER : INK, bold: at === 0 }] }];
        }),
      ),
      style: {
        header: { fill: color, text: PAPER, bold: true },
        band: "#F6F8FB",
        border: { color: "#DDE2EA", width: 1, mode: "all" },
      },
    },
    ...(calendar?.bars ?? []).map(([from, to], at) =>
      box([weeksAt + from * week, TABLE_TOP + (at + 1) * ROW_HEIGHT + 12, (to - from + 1) * week, 30], [], {
        kind: "roundRect",
        fill: SERIES_COLORS[at % SERIES_COLORS.length],
      }),
    ),
    ...(model && "categories" in model
      ? [
          {
            op: "addChart",
            kind: model.kind === "pie" ? "doughnut" : model.kind,
            categories: model.categories,
            series: model.series.map(({ name, values }) => ({ name, values })),
            offset: { x: LEFT, y: chartTop, cx: WIDTH, cy: PAGE.h - chartTop - 12 },
            textColor: GREY,
            legendPos: "none",
            gridlines: false,
            dataLabels: false,
            ...(model.kind === "pie"
              ? { pointColors: [model.categories.map((_, at) => SERIES_COLORS[at % SERIES_COLORS.length])] }
              : { seriesColors: model.series.map((_, at) => SERIES_COLORS[at]) }),
          },
        ]
      : []),
  ]);
}

/** Draws the beginning of a document on a sheet of paper, without its tables. */
export function documentCover(markdown: string): Promise<Buffer> {
  const lines = markdown
    .split("\n")
    .filter((line) => line.trim() && !line.startsWith("|"))
    // A heading before a table is left out, too.
    .filter((line, at, all) => !(line.startsWith("##") && all[at + 1]?.startsWith("##")))
    .slice(0, 14)
    .map((line): Line => {
      const text = line
        .replace(/^(#+|>|[-*] (\[ \] )?)\s*/, line.startsWith("- ") ? "•  " : "")
        .replace(/\$\\frac\{(\d+)\}\{(\d+)\}\$/g, "$1/$2")
        .replaceAll("**", "");
      if (line.startsWith("# ")) return [text, 44, INK, "bold"];
      return line.startsWith("##") ? [text, 32, "#0B62DB", "bold"] : [text, 25, GREY];
    });
  return picture([
    box([0, 0, PAGE.w, PAGE.h], [], { kind: "rect", fill: DESK }),
    box([150, 48, 980, 900], [], { kind: "rect", fill: PAPER, stroke: "#D5DBE5" }),
    box([222, 92, 836, 900], lines, { anchor: "t" }),
  ]);
}

/** A line of text in a shape. The functions below create shapes as the ops that an agent would send. */
type Line = readonly [text: string, size: number, color: string, bold?: "bold"];

interface BoxLook {
  readonly kind?: string;
  readonly fill?: string;
  readonly stroke?: string;
  readonly align?: "left" | "center";
  readonly anchor?: "t" | "ctr" | "b";
  readonly inset?: number;
}

function box(frame: Frame, lines: readonly Line[], look: BoxLook = {}): OpRecord {
  const { kind = "textbox", fill, stroke, align = "left", anchor = "ctr", inset = 0 } = look;
  const paragraphs = lines.map(([text, fontSize, color, bold], at) => ({
    runs: [{ text, fontSize, color, bold: bold === "bold" }],
    align,
    lineHeight: 125,
    spaceBefore: at > 0 ? 6 : 0,
  }));
  const insets = { l: inset, t: 0, r: inset, b: 0 };
  return {
    op: "addElement",
    kind,
    offset: offsetOf(frame),
    ...(fill && { fill }),
    ...(stroke && { stroke }),
    ...(lines.length > 0 && { paragraphs, bodyPr: { wrap: "square", anchor, insets } }),
  };
}
