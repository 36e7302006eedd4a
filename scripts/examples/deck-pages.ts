/** The pages of an example, as the ops that an agent would send. Lengths are px of a page of 1280 × 720. */
import { mixColors } from "../../pptx-runtime/file/model/index.ts";
import type { OpRecord } from "../../pptx-runtime/ops/index.ts";
import type { Frame, SlideStyle, TextPlace } from "../../shared/slide-styles/index.ts";
import { box, type Line } from "./boxes.ts";

/** What is read first, and what it says. */
type Lead = readonly [lead: string, said: string];

interface ChartPage {
  readonly chart: {
    readonly kind: "bar" | "barStacked" | "line" | "doughnut";
    readonly categories: readonly string[];
    readonly series: readonly { readonly name: string; readonly values: readonly number[] }[];
  };
  /** The bar that the title speaks of. */
  readonly marked?: number;
  readonly figures: readonly Lead[];
}

interface TablePage {
  /** The head first. */
  readonly table: readonly (readonly string[])[];
  /** How wide the columns are to each other. */
  readonly shares: readonly number[];
}

export type PageContent = { readonly title: string } & (
  | ChartPage
  | TablePage
  | { readonly cards: readonly (readonly [name: string, figure: string, text: string])[] }
  | { readonly steps: readonly (readonly [name: string, when: string, text: string])[] }
  | { readonly points: readonly Lead[] }
);

export interface DeckContent {
  readonly style: string;
  readonly title: string;
  readonly subtitle: string;
  readonly pages: readonly PageContent[];
}

type Colors = SlideStyle["colors"];

const GAP = 24;
/** As high as what stands in them. */
const CARD_HEIGHT = 440;
const STEP_HEIGHT = 300;

function placed({ frame, size, color, isCentered }: TextPlace, text: string, colors: Colors, isTitle: boolean) {
  const line: Line = [text, size, colors[color] ?? "", isTitle ? "bold" : undefined];
  return box(frame, [line], { align: isCentered ? "center" : "left", anchor: isTitle ? "b" : "t" });
}

export function coverOps({ title, subtitle }: DeckContent, { cover, colors }: SlideStyle): OpRecord[] {
  return [placed(cover.title, title, colors, true), placed(cover.content, subtitle, colors, false)];
}

export function pageOps(page: PageContent, { page: design, colors }: SlideStyle): OpRecord[] {
  return [placed(design.title, page.title, colors, true), ...contentOps(page, design.content.frame, paletteOf(colors))];
}

interface Palette {
  readonly paper: string;
  readonly text: string;
  readonly strong: string;
  readonly soft: string;
  readonly accents: readonly string[];
  accent(at: number): string;
}

function paletteOf(colors: Colors): Palette {
  const color = (slot: string) => colors[slot] ?? "#000000";
  const accents = [1, 2, 3, 4, 5, 6].map((at) => color(`accent${at}`));
  return {
    paper: color("lt1"),
    text: color("dk1"),
    strong: color("dk2"),
    soft: color("lt2"),
    accents,
    accent: (at) => accents[at % 3] ?? "",
  };
}

function contentOps(page: PageContent, room: Frame, palette: Palette): OpRecord[] {
  if ("chart" in page) return chartOps(page, room, palette);
  if ("table" in page) return [tableOp(page, room, palette)];
  const [x, y, width, height] = room;
  const { paper, text, strong, soft, accent } = palette;
  if ("points" in page) {
    const each = (height - GAP * (page.points.length - 1)) / page.points.length;
    return page.points.flatMap(([lead, said], at) => {
      const top = y + at * (each + GAP);
      const lines: Line[] = [
        [lead, 32, strong, "bold"],
        [said, 26, text],
      ];
      return [
        box([x, top, width, each], [], { kind: "rect", fill: soft }),
        box([x, top, 88, each], [[String(at + 1), 44, paper, "bold"]], {
          kind: "rect",
          fill: accent(at),
          align: "center",
        }),
        box([x + 120, top, width - 152, each], lines),
      ];
    });
  }
  if ("cards" in page) {
    return columns(room, page.cards.length, GAP).flatMap(([left, top, cardWidth], at) => {
      const [name, figure, said] = page.cards[at] ?? ["", "", ""];
      const inside = cardWidth - 56;
      return [
        box([left, top, cardWidth, CARD_HEIGHT], [], { kind: "rect", fill: soft }),
        box([left, top, cardWidth, 8], [], { kind: "rect", fill: accent(at) }),
        box([left + 28, top + 40, inside, 48], [[name, 30, strong, "bold"]]),
        box([left + 28, top + 104, inside, 104], [[figure, 66, accent(at), "bold"]]),
        box([left + 28, top + 232, 48, 4], [], { kind: "rect", fill: accent(at) }),
        box([left + 28, top + 264, inside, CARD_HEIGHT - 288], [[said, 30, text]], { anchor: "t" }),
      ];
    });
  }
  return columns(room, page.steps.length, 16).flatMap(([left, top, stepWidth], at) => {
    const [name, when, said] = page.steps[at] ?? ["", "", ""];
    const inside = stepWidth - 56;
    return [
      box([left, top, stepWidth, 112], [[name, 34, paper, "bold"]], {
        kind: "homePlate",
        fill: at === page.steps.length - 1 ? strong : accent(0),
        align: "center",
      }),
      box([left, top + 128, stepWidth, STEP_HEIGHT], [], { kind: "rect", fill: soft }),
      box([left + 28, top + 152, inside, 72], [[when, 46, accent(0), "bold"]]),
      box([left + 28, top + 248, inside, STEP_HEIGHT - 136], [[said, 31, text]], { anchor: "t" }),
    ];
  });
}

function columns([x, y, width, height]: Frame, count: number, gap: number): Frame[] {
  const each = (width - gap * (count - 1)) / count;
  return Array.from({ length: count }, (_, at) => [x + at * (each + gap), y, each, height] as const);
}

function chartOps({ chart, marked, figures }: ChartPage, [x, y, width, height]: Frame, palette: Palette): OpRecord[] {
  const { text, soft, paper, accents, accent } = palette;
  const side = 332;
  const each = (height - GAP * (figures.length - 1)) / figures.length;
  const pale = mixColors(accent(0), 0.4, paper);
  const points =
    chart.kind === "doughnut"
      ? accents.slice(0, chart.categories.length)
      : chart.series.length === 1 && chart.categories.map((_, at) => (at === (marked ?? at) ? accent(0) : pale));
  return [
    {
      op: "addChart",
      ...chart,
      offset: { x, y, cx: width - side - GAP, cy: height },
      textColor: text,
      legendPos: chart.kind === "doughnut" || chart.series.length > 1 ? "b" : "none",
      gridlines: false,
      gapWidthPct: 60,
      ...(points && chart.kind !== "line"
        ? { pointColors: [points] }
        : { seriesColors: chart.series.map((_, at) => accent(at)) }),
    },
    ...figures.flatMap(([figure, label], at) => {
      const [left, top] = [x + width - side, y + at * (each + GAP)];
      const lines: Line[] = [
        [figure, 46, accent(at), "bold"],
        [label, 22, text],
      ];
      return [
        box([left, top, side, each], lines, { kind: "rect", fill: soft, inset: 30 }),
        box([left, top, 6, each], [], { kind: "rect", fill: accent(at) }),
      ];
    }),
  ];
}

function tableOp({ table, shares }: TablePage, [x, y, width, height]: Frame, palette: Palette): OpRecord {
  const { paper, text, soft, accent } = palette;
  const total = shares.reduce((sum, share) => sum + share, 0);
  const rowHeight = (height - 8) / table.length;
  const cell = (said: string, isHead: boolean) => [
    { runs: [{ text: said, fontSize: 25, color: isHead ? paper : text, bold: isHead }] },
  ];
  return {
    op: "addTable",
    rows: table.length,
    cols: shares.length,
    offset: { x, y: y + 8, cx: width, cy: rowHeight * table.length },
    colWidths: shares.map((share) => (width * share) / total),
    rowHeights: table.map(() => rowHeight),
    cells: table.map((row, at) => row.map((said) => cell(said, at === 0))),
    style: {
      header: { fill: accent(0), text: paper, bold: true },
      band: soft,
      border: { color: soft, width: 1, mode: "horizontal" },
    },
  };
}
