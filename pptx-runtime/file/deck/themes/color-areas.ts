/** Measures how much of a deck's pages each colour covers. */
import { EMU_PER_PT, sumOf } from "../../../../shared/index.ts";
import type { DeckModel, FillModel, SlideElement, SlideModel, TextBodyModel } from "../../model/index.ts";

interface Area {
  /** "#RRGGBB", with or without an opacity. */
  readonly color: string;
  /** In square EMU. */
  readonly size: number;
}

const OPAQUE_LENGTH = 7;
/** A shape that covers at least this share of the page is its background. */
const WHOLE_PAGE = 0.9;
/**
 * The weight of the most frequent background. It is low, because people identify a deck by the colours on its
 * background.
 */
const PAPER = 0.01;
/** The usual width of a letter, in ems. */
const LETTER = 0.5;
/** The size in points of text that doesn't specify any. */
const USUAL_PT = 18;
/** The share of a chart's area that its bars or slices cover. */
const MARKS = 0.25;

/** The area that each colour covers, in numbers of pages. */
export function colorAreas({ slides, size }: DeckModel): Map<string, number> {
  const page = size.cx * size.cy;
  const pages = slides.map((slide) => {
    const all = areasOnPage(slide, page);
    const ground = all.findLastIndex((area) => area.size >= WHOLE_PAGE * page);
    return { ground: all[ground], others: all.slice(ground + 1) };
  });
  const areas = new Map<string, number>();
  const add = ({ color, size }: Area, share = 1) => {
    const key = color.slice(0, OPAQUE_LENGTH);
    areas.set(key, (areas.get(key) ?? 0) + (share * size) / page);
  };
  for (const { ground, others } of pages) {
    const alike = pages.filter((other) => other.ground?.color === ground?.color);
    if (ground) add(ground, 2 * alike.length > pages.length ? PAPER : 1);
    for (const area of others) add(area);
  }
  return areas;
}

/** The colours of a page, which can be those of a shape covering it. Empty for pictures. */
export function groundOf(slide: SlideModel, { cx, cy }: DeckModel["size"]): string[] {
  const { background, decorations = [], elements } = slide;
  const covering = [...decorations, ...elements].findLast((element) => {
    const { offset } = element.transform;
    const isFilled = element.type === "picture" || ("fill" in element && element.fill && element.fill.type !== "none");
    return isFilled && offset.cx * offset.cy >= WHOLE_PAGE * cx * cy;
  });
  const fill = covering && "fill" in covering ? covering.fill : background;
  if (covering?.type === "picture") return [];
  return fill ? colorsOf(fill).map((color) => color.slice(0, OPAQUE_LENGTH)) : ["#FFFFFF"];
}

function areasOnPage({ background, decorations = [], elements }: SlideModel, page: number): Area[] {
  return [...filled(background, page), ...[...decorations, ...elements].flatMap((element) => areasOf(element))];
}

/** The areas of an element, back to front. `scale` is that of the groups around it. */
function areasOf(element: SlideElement, scale = 1): Area[] {
  const { cx, cy } = element.transform.offset;
  const size = cx * cy * scale;
  switch (element.type) {
    case "text":
    case "shape":
      return [...filled(element.fill, size), ...written(element.text, scale)];
    case "group": {
      const { cx: innerCx, cy: innerCy } = element.childOffset ?? element.transform.offset;
      return element.children.flatMap((child) => areasOf(child, size / (innerCx * innerCy || size || 1)));
    }
    case "table":
      return element.rows.flatMap((cells, row) =>
        cells.flatMap(({ fill, text }, col) => [
          ...filled(fill, (element.rowHeights[row] ?? 0) * (element.colWidths[col] ?? 0) * scale),
          ...written(text, scale),
        ]),
      );
    case "chart": {
      const { kind, series, themePalette = [] } = element.chart;
      const automatic = (place: number) => themePalette[place % themePalette.length] ?? "";
      const marks = series.flatMap(({ color, pointColors, variesPoints, paletteIdx, values }, at) =>
        values.map((value = 0, point) => ({
          color:
            pointColors?.[point] ?? (color || automatic(variesPoints || kind === "pie" ? point : (paletteIdx ?? at))),
          value: Math.abs(value),
        })),
      );
      const total = sumOf(marks.map(({ value }) => value)) || 1;
      return marks.map(({ color, value }) => ({ color, size: (MARKS * size * value) / total }));
    }
    default:
      return [];
  }
}

function filled(fill: FillModel | undefined, size: number): Area[] {
  const colors = colorsOf(fill);
  return colors.map((color) => ({ color, size: size / colors.length }));
}

function colorsOf(fill: FillModel | undefined): string[] {
  switch (fill?.type) {
    case "solid":
      return [fill.color];
    case "gradient":
      return fill.stops.map(({ color }) => color);
    case "pattern":
      return [fill.bg, fill.fg];
    default:
      return [];
  }
}

/** The areas of the texts, including the background between the letters. */
function written(text: TextBodyModel | undefined, scale: number): Area[] {
  const runs = text?.paragraphs.flatMap((paragraph) => paragraph.runs) ?? [];
  return runs.flatMap(({ color, text: { length }, fontSize = USUAL_PT }) =>
    color ? { color, size: length * LETTER * (fontSize * EMU_PER_PT) ** 2 * scale } : [],
  );
}
