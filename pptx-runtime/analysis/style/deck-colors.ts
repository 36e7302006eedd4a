/** Finds the colours of a deck's charts, and which of its colours only mark exceptions. */
import { hslOf, isVivid } from "../../../ooxml/drawing/portable.ts";
import { TITLE_TYPES } from "../../file/portable.ts";
import type { RenderSlide } from "../../render/index.ts";
import { isShapeNode } from "../../text-fit/portable.ts";
import { hex6, nodeColors, solidHex6 } from "../reading/node-colors.ts";
import { depthFirst, nodeIndex } from "../reading/node-ids.ts";
import { collectNodeInfos, hasText } from "../reading/node-infos.ts";
import { wordsOf } from "../reading/node-text.ts";
import { areaOf, bottomOf, pageRect } from "../rectangles.ts";
import { tally } from "../tally.ts";
import { likeliestTitle } from "./title.ts";

/** The minimum saturation of a dark colour, such as navy, that isn't a grey. */
const DARK_SATURATION = 0.4;
/** The minimum area of a colour in the whole presentation, relative to a page. Less is a mark or a badge. */
const PAINTED = 0.04;
/**
 * The share of pages on which a colour is used for shapes, so that it belongs to the presentation. An example is the
 * line above each title. There must be at least two such pages.
 */
const PAINTED_PAGES = 0.5;
/** The lowest end of a title, relative to the page. */
const TITLE_ZONE = 0.3;
/** The range of red hues, including reddish orange, as fractions of a full turn. */
const REDS = { from: 0.95, to: 0.06 };

interface ChartColors {
  /**
   * The colours of the nearest chart that has the usual main colour, the most frequent first. Those of the other charts
   * follow.
   */
  readonly all: readonly string[];
  /** The most frequent colours of that chart which most of the other charts have as well. */
  readonly leading: readonly string[];
}

/** The colours of the deck's charts. Both lists are empty if there are no charts, or only grey ones. */
export function chartColors(slides: readonly RenderSlide[], slideIndex: number): ChartColors {
  // The slide's own charts come first, then those of its neighbours.
  const charts = [...slides.entries()]
    .sort(([a], [b]) => Math.abs(a - slideIndex) - Math.abs(b - slideIndex))
    .flatMap(([, { nodes }]) => depthFirst(nodes).flatMap((node) => (node.type === "chart" ? [node] : [])))
    .map(({ bars, polylines, wedges = [] }) =>
      tally([...bars, ...wedges, ...polylines].map(({ color }) => [hex6(color), 1])),
    );
  const [lead] = tally(charts.map(([first]) => [first?.[0], 1]))[0] ?? [];
  const example = charts.find(([first]) => first?.[0] === lead);
  // Grey charts are ignored, and so are charts in which only a highlighted mark has a colour.
  if (!lead || !example || isGrey(lead)) return { all: [], leading: [] };
  const chartsWith = (color: string) => charts.filter((colors) => colors.some(([each]) => each === color)).length;
  const most = example.flatMap(([color, marks]) => (marks === example[0]?.[1] ? color : []));
  const widest = Math.max(...most.map(chartsWith));
  return {
    all: [...new Set([example, ...charts].flatMap((colors) => colors.map(([color]) => color)))],
    leading: most.filter((color) => chartsWith(color) === widest),
  };
}

/**
 * The colours for emphasis. They are vivid and used for single words in a text of another colour, or red. Colours of
 * most titles, of larger shapes, or of shapes on many pages aren't included.
 */
export function stressColors(slides: readonly RenderSlide[]): ReadonlySet<string> {
  const [titleColor] = tally(slides.map((slide) => [colorOfTitle(slide), 1]))[0] ?? [];
  const painted = new Map<string, number>();
  const pages = new Map<string, number>();
  const words = { amid: new Map<string, number>(), whole: new Map<string, number>() };
  const add = (to: Map<string, number>, color: string | undefined, weight: number) => {
    if (color && isVivid(color)) to.set(color, (to.get(color) ?? 0) + weight);
  };
  for (const slide of slides) {
    const page = areaOf(pageRect(slide));
    const nodes = depthFirst(slide.nodes).filter(isShapeNode);
    for (const color of new Set(nodes.map(({ fill }) => solidHex6(fill)))) add(pages, color, 1);
    for (const node of nodes) {
      add(painted, solidHex6(node.fill), Math.min(1, areaOf(node.box) / page));
      const { textColor } = nodeColors(node);
      for (const { color, text } of node.text ? wordsOf(node.text) : []) {
        const spelt = hex6(color);
        add(spelt === textColor ? words.whole : words.amid, spelt, text.length);
      }
    }
  }
  const isStress = (color: string) =>
    color !== titleColor &&
    (pages.get(color) ?? 0) < Math.max(2, PAINTED_PAGES * slides.length) &&
    (painted.get(color) ?? 0) < PAINTED &&
    (isRed(color) || (words.amid.get(color) ?? 0) > (words.whole.get(color) ?? 0));
  return new Set([...words.amid.keys(), ...words.whole.keys()].filter(isStress));
}

function colorOfTitle(slide: RenderSlide): string | undefined {
  const infos = collectNodeInfos(slide).filter((info) => !info.locked && hasText(info));
  const nodes = nodeIndex(slide);
  const placed = infos.find(({ id }) => {
    const node = nodes.get(id);
    return node && "placeholder" in node && TITLE_TYPES.has(node.placeholder ?? "");
  });
  const atTop = infos.filter((info) => info.type !== "table" && bottomOf(info) <= TITLE_ZONE * slide.heightPx);
  return (placed ?? likeliestTitle(atTop, slide))?.textColor;
}

function isGrey(color: string): boolean {
  return !isVivid(color) && hslOf(color)[1] < DARK_SATURATION;
}

function isRed(color: string): boolean {
  const [hue] = hslOf(color);
  return hue >= REDS.from || hue <= REDS.to;
}
