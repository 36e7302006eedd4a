import type { XmlElement } from "../../../../ooxml/index.ts";
import { compact, EMU_PER_PT, PERCENT_SCALE } from "../../../../shared/index.ts";
import type { SlideParseContext } from "../records/context.ts";
import type { ArrowEndModel, ArrowEndSize, LineCap, LineCompound, LineJoin, StrokeModel } from "../records/paint.ts";
import { parseFill, solid } from "./fill.ts";

/** An outline. Null if there is explicitly no line, and undefined if the XML doesn't specify any. */
type StrokeAnswer = StrokeModel | null | undefined;

const DEFAULT_WIDTH = EMU_PER_PT;
/** The line caps by the value of the `cap` attribute. */
export const LINE_CAPS: ReadonlyMap<string | undefined, LineCap> = new Map([
  ["flat", "flat"],
  ["rnd", "round"],
  ["sq", "square"],
]);
/** The maximum number of dashes. More would not be distinguishable. */
const MAX_DASHES = 16;
const JOINS: readonly LineJoin[] = ["round", "bevel", "miter"];
const COMPOUNDS: readonly LineCompound[] = ["dbl", "thickThin", "thinThick", "tri"];

/** A plain solid line. Its default width is one point. */
export function line(color: string, width = DEFAULT_WIDTH): StrokeModel {
  return { fill: solid(color), width };
}

/** Reads the outline from the `a:ln` of an element's properties. */
export function parseStroke(spPr: XmlElement | undefined, ctx: SlideParseContext): StrokeAnswer {
  return parseLine(spPr?.child("a:ln"), ctx);
}

/** Reads an `a:ln` or a cell border. Without a usable fill, its width and ends are ignored. */
export function parseLine(ln: XmlElement | undefined, ctx: SlideParseContext): StrokeAnswer {
  if (!ln?.hasContent) return undefined;
  if (ln.child("a:noFill")) return null;
  const fill = parseFill(ln, ctx);
  if (!fill || fill.type === "none") return undefined;
  return { fill, width: DEFAULT_WIDTH, ...statedLook(ln) };
}

/** Combines the outline of a shape with that of its style, from which it gets all missing properties. */
export function strokeOver(
  styled: StrokeModel | undefined,
  spPr: XmlElement | undefined,
  ctx: SlideParseContext,
): StrokeModel | undefined {
  const ln = spPr?.child("a:ln");
  const own = parseLine(ln, ctx);
  if (own === null) return undefined;
  if (!styled || !ln) return own ?? styled;
  return own ? { ...own, width: ln.int("w") ?? styled.width } : { ...styled, ...statedLook(ln) };
}

function statedLook(ln: XmlElement): Partial<StrokeModel> {
  return compact({
    width: ln.int("w"),
    ...statedPattern(ln),
    cap: LINE_CAPS.get(ln.attr("cap")),
    join: JOINS.find((join) => ln.child(`a:${join}`)),
    headEnd: parseArrowEnd(ln.child("a:headEnd")),
    tailEnd: parseArrowEnd(ln.child("a:tailEnd")),
  });
}

/** Reads the dashes and parallel lines of an outline. */
export function statedPattern(ln: XmlElement): Pick<StrokeModel, "dash" | "customDash" | "compound"> {
  return compact({
    dash: ln.child("a:prstDash")?.attr("val"),
    customDash: customDashOf(ln),
    compound: COMPOUNDS.find((compound) => compound === ln.attr("cmpd")),
  });
}

function customDashOf(ln: XmlElement): number[] | undefined {
  const dashes = ln.child("a:custDash")?.all("a:ds").slice(0, MAX_DASHES) ?? [];
  const lengths = dashes.flatMap((dash) => [dash.int("d") ?? 0, dash.int("sp") ?? 0]);
  return lengths.some((length) => length > 0)
    ? lengths.map((length) => Math.max(length, 0) / PERCENT_SCALE)
    : undefined;
}

function parseArrowEnd(end: XmlElement | undefined): ArrowEndModel | undefined {
  const type = end?.attr("type") ?? "none";
  if (!end || type === "none") return undefined;
  return compact({ type, w: arrowEndSize(end.attr("w")), len: arrowEndSize(end.attr("len")) });
}

function arrowEndSize(value: string | undefined): ArrowEndSize | undefined {
  if (!value) return undefined;
  return value === "sm" || value === "lg" ? value : "med";
}
