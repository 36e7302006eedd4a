/** Builds the pages of an example presentation, from contents like those that an agent plans. */

import { stylePack } from "../../backend/office/slides/style-pack.ts";
import { designedPages, planDeckStructure } from "../../pptx-runtime/authoring/index.ts";
import type { OpenedPptx } from "../../pptx-runtime/file/index.ts";
import { openPptx } from "../../pptx-runtime/file/index.ts";
import { runTxn } from "../../pptx-runtime/ops/index.ts";
import type { SlideStyle } from "../../shared/slide-styles/index.ts";
import { renderedPages } from "./painting.ts";

type PlannedPage = Parameters<typeof designedPages>[0][number];
/** A figure or a keyword that is read first, and its explanation. */
type Lead = readonly [lead: string, said: string];

interface ChartPage {
  readonly chart: {
    readonly kind: "bar" | "line" | "doughnut";
    readonly categories: string[];
    readonly series: { readonly name: string; readonly values: number[] }[];
  };
  readonly figures: readonly Lead[];
}

type PageContent = { readonly title: string } & (
  | ChartPage
  /** The first row is the heading. */
  | { readonly table: readonly [string[], ...string[][]] }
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

export async function composedDeck({ title, subtitle, pages }: DeckContent, style: SlideStyle): Promise<OpenedPptx> {
  const cover: PlannedPage = {
    role: "cover",
    blocks: [titleOf(title), { kind: "text", role: "subtitle", text: subtitle }],
  };
  const planned = [cover, ...pages.map(pageOf)];
  const { template, composition } = await stylePack(style);
  const opened = await openPptx(template);
  const { x, y, cx, cy } = composition.contentRegion;
  const { width, height } = composition.canvas;
  const composed = designedPages(planned, {
    template: composition,
    look: composition.look,
    region: { x: x / width, y: y / height, w: cx / width, h: cy / height },
    cells: Object.fromEntries(planned.map(({ cell = 0 }, at) => [at + 1, cell])),
    slides: renderedPages(opened),
    size: opened.deck.size,
  });
  const structure = planDeckStructure({ ...composition, roles: planned.map(({ role }) => role) });
  const ops = [...structure.ops, ...composed.flatMap((page) => page.ops)];
  const { failures = [] } = runTxn(opened, { ops, detached: true });
  if (failures[0]) throw new Error(failures[0].error);
  return opened;
}

const titleOf = (text: string) => ({ kind: "text", role: "title", text }) as const;

function pageOf(page: PageContent): PlannedPage {
  const content = (cell: number, ...blocks: PlannedPage["blocks"]): PlannedPage => ({
    role: "content",
    cell,
    blocks: [titleOf(page.title), ...blocks],
  });
  if ("chart" in page) {
    const { kind: chartKind, categories, series } = page.chart;
    const figures = page.figures.map(([value, label]) => ({ value, label }));
    const caption = series[0]?.name;
    return content(6, { kind: "chart", chartKind, categories, series, caption }, { kind: "kpi", items: figures });
  }
  if ("table" in page) {
    const [headers, ...rows] = page.table;
    return content(9, { kind: "table", headers, rows });
  }
  if ("cards" in page) {
    const items = page.cards.map(([label, value, note]) => ({ label, value, note }));
    return content(5, { kind: "kpi", items });
  }
  if ("steps" in page) {
    const items = page.steps.map(([title, when, text]) => ({ title, body: `${when}：${text}` }));
    return content(7, { kind: "cards", items });
  }
  return content(4, { kind: "cards", items: page.points.map(([title, body]) => ({ title, body })) });
}
