/** Describes the composition of a page as text: its grid, its style and its measurements. */
import { maxOf, roundTo } from "../../../shared/index.ts";
import type { RenderSlide } from "../../render/index.ts";
import { nodeIndex } from "../reading/node-ids.ts";
import type { TextRole } from "../style/body-text.ts";
import { inferDeckAccent } from "../style/colors.ts";
import { describeTypeScale, inferPageStyle, type PageStyle } from "../style/page-style.ts";
import { type TextRhythm, textRhythm } from "../style/text-rhythm.ts";
import { joinPresent, percent } from "../wording.ts";
import { type GridRow, pageGrid } from "./page-grid.ts";
import { foregroundInfos, type PageShape, pageShape } from "./page-shape.ts";

const ABSENT = "—";
const RHYTHM_NOTE =
  "(the first two apply to paragraphs inside one box — set lineHeight/spaceAfter on them; the third is the rhythm when each line is its own box, which is what this deck does when the first two read —)";
const LEGEND = [
  "Legend: ▢ panel with text · ▒ plain fill · ▦ table · ▩ chart · ▣ picture · **bold** largest type on the page · *italic* mid · plain body · `+N` further lines not shown.",
  "This is composition only. Use read_slide for element ids, exact boxes and full text.",
];

export function renderPageMarkdown(slide: RenderSlide, pageNumber: number): string {
  const infos = foregroundInfos(slide);
  const nodes = nodeIndex(slide);
  const rows = pageGrid(slide, infos, nodes);
  const widest = maxOf(
    rows.map(({ cells }) => cells.length),
    1,
  );
  const style = [
    ...styleLines(inferPageStyle(slide, inferDeckAccent([slide]))),
    rhythmLine(textRhythm(slide, nodes, infos)),
    RHYTHM_NOTE,
  ];
  return [
    [`P${pageNumber} · ${slide.widthPx}x${slide.heightPx}px · ${rows.length} bands · widest ${widest} column(s)`],
    tableLines(rows, widest, slide),
    ["style values (for composing on this frame)", ...style.map((line) => `  ${line}`)],
    measurementLines(pageShape(slide, infos)),
    LEGEND,
  ]
    .map((lines) => lines.join("\n"))
    .join("\n\n");
}

function tableLines(rows: readonly GridRow[], widest: number, { heightPx }: RenderSlide): string[] {
  const line = (first: string, cellAt: (column: number) => string) =>
    `| ${[first, ...Array.from({ length: widest }, (_, column) => cellAt(column))].join(" | ")} |`;
  const body = rows.map(({ low, high, cells }) => {
    const shown = cells.length === 1 && widest > 1 ? [`${cells[0]} _(full width)_`] : cells;
    return line(`${Math.round((low / heightPx) * 100)}-${percent(high / heightPx)}`, (column) => shown[column] ?? "");
  });
  return [line("y", (column) => `col ${column + 1}`), line("---", () => "---"), ...body];
}

function pen(role: TextRole | undefined): string {
  return role ? joinPresent(" ", [`${role.fontSizePx}px`, role.color]) : ABSENT;
}

function styleLines(style: PageStyle): string[] {
  const { background = ABSENT, accent, title, card, margin, band, columns } = style;
  const titleText = title
    ? `${title.fontSizePx}px ${title.align} ${title.color ?? ""} (size measured; alignment inferred)`
    : `${ABSENT} (not detected; page type unknown)`;
  return [
    `background ${background} · accent ${accent}  title ${titleText}`,
    `measured dominant text ${pen(style.dominantText)} (not a semantic role)`,
    `suggested sizes (${describeTypeScale(style)}): heading ${pen(style.heading)} · detail ${pen(style.detail)} · subtitle ${pen(style.subtitle)}`,
    joinPresent(" · ", [
      `card ${card ? joinPresent("/", [card.fill, card.stroke]) : "none"}`,
      `margin ${margin === undefined ? ABSENT : percent(margin)}`,
      `body band ${band ? `${percent(band.top)}-${percent(band.bottom)}` : ABSENT}`,
      columns !== undefined && `${columns} column(s)`,
    ]),
  ];
}

function rhythmLine({ linePct, gapPx, blockGapPx }: TextRhythm): string {
  const shown = (value: number | undefined, unit: string) => (value === undefined ? ABSENT : value + unit);
  return `line spacing ${shown(linePct, "%")} · paragraph gap ${shown(gapPx, "px")} · gap between stacked boxes ${shown(blockGapPx, "px")}`;
}

function measurementLines(shape: PageShape): string[] {
  const { elements, bandsUsed, bandTotal, ink, alignColumns, typeLadder, chars, charsPerBlock, free } = shape;
  return [
    `elements ${elements} · body occupies ${bandsUsed}/${bandTotal} vertical bands · ink ${percent(ink)} · ${alignColumns} alignment column(s) · type ladder ${typeLadder.join("/")}px`,
    `text ${chars} characters in ${elements} blocks (${roundTo(charsPerBlock, 1).toFixed(1)} per block)`,
    `largest free area ${percent(free.w)}x${percent(free.h)} at (${percent(free.x)},${percent(free.y)})`,
  ];
}
