/** Reads the properties that both an `a:pPr` and a list level have. */

import { type ColorContext, resolveColor, scaledAttr, statedAttr } from "../../../../ooxml/drawing/portable.ts";
import type { XmlElement } from "../../../../ooxml/index.ts";
import {
  compact,
  EMU_PER_PT,
  HUNDREDTHS_PER_POINT,
  THOUSANDTHS_PER_PERCENT,
  unlessEmpty,
} from "../../../../shared/index.ts";
import type { MediaRels, SlideParseContext } from "../records/context.ts";
import type { BulletModel, ParagraphProperties, TabStop, TextAlign } from "../records/text.ts";

export const ALIGN_MAP: ReadonlyMap<string | undefined, TextAlign> = new Map([
  ["l", "left"],
  ["ctr", "center"],
  ["r", "right"],
  ["just", "justify"],
  ["justLow", "justify"],
  ["dist", "distribute"],
  ["thaiDist", "distribute"],
]);

/** The spacing elements and their two fields, which are only inherited together. */
export const SPACINGS = [
  { flag: "lnSpc", element: "a:lnSpc", percent: "lineHeight", points: "lineExact" },
  { flag: "spcBef", element: "a:spcBef", percent: "spaceBeforePct", points: "spaceBefore" },
  { flag: "spcAft", element: "a:spcAft", percent: "spaceAfterPct", points: "spaceAfter" },
] as const;

export const MARGINS = ["marL", "indent"] as const;

/** The default distance between tab stops, which is an inch. */
export const DEFAULT_TAB_SPACING = 72 * EMU_PER_PT;

/** The character that replaces the picture of a bullet if it can't be shown or was edited. */
const PICTURE_BULLET = "•";

const TAB_ALIGNS: ReadonlyMap<string | undefined, TabStop["align"]> = new Map([
  ["ctr", "center"],
  ["r", "right"],
  ["dec", "right"],
]);

/** Reads tab stops. An empty list removes the inherited ones. */
export function parseTabs(pPr: XmlElement | undefined): Pick<ParagraphProperties, "tabStops" | "tabSpacing"> {
  const stops = pPr?.child("a:tabLst")?.all("a:tab");
  const spacing = pPr?.int("defTabSz");
  return compact({
    tabStops: stops?.map((tab) => ({ pos: tab.int("pos") ?? 0, align: TAB_ALIGNS.get(tab.attr("algn")) ?? "left" })),
    tabSpacing: spacing && spacing > 0 ? spacing : undefined,
  });
}

/** The percentage in a spacing element. */
export function spcPct(spacing: XmlElement | undefined): number | undefined {
  return statedAttr(spacing?.child("a:spcPct"), "val", THOUSANDTHS_PER_PERCENT);
}

/** The points in a spacing element. */
export function spcPts(spacing: XmlElement | undefined): number | undefined {
  return statedAttr(spacing?.child("a:spcPts"), "val", HUNDREDTHS_PER_POINT);
}

type BulletContext = ColorContext & Pick<SlideParseContext, "mediaRels">;

/**
 * Reads a bullet, whose character, colour, font and size are separate elements. With a size in points, it has the size
 * of the text.
 */
export function parseBullet(
  pPr: XmlElement,
  ctx: BulletContext,
  readSize = (size: XmlElement | undefined) => scaledAttr(size, "val", THOUSANDTHS_PER_PERCENT),
): Partial<BulletModel> | undefined {
  return unlessEmpty({
    ...bulletMark(pPr, ctx.mediaRels),
    color: pPr.child("a:buClrTx") ? "" : resolveColor(pPr.child("a:buClr"), ctx),
    font: pPr.child("a:buFontTx") ? "" : pPr.child("a:buFont")?.attr("typeface") || undefined,
    sizePct: (pPr.child("a:buSzTx") ?? pPr.child("a:buSzPts")) ? 100 : readSize(pPr.child("a:buSzPct")),
  });
}

/** Combines a bullet with an inherited one. If `own` has its own character, it only inherits the look. */
export function overlayBullet(
  own: Partial<BulletModel> | undefined,
  handedDown: Partial<BulletModel> | undefined,
): Partial<BulletModel> | undefined {
  if (!own?.type || !handedDown) return (own || handedDown) && { ...handedDown, ...own };
  const { color, font, sizePct, inherited } = handedDown;
  return compact({ ...own, inherited: unlessEmpty({ ...inherited, ...compact({ color, font, sizePct }) }) });
}

function bulletMark(pPr: XmlElement, mediaRels: MediaRels | undefined): BulletModel | undefined {
  if (pPr.child("a:buNone")) return { type: "none" };
  const char = pPr.child("a:buChar")?.attr("char");
  if (char !== undefined) return { type: "char", char };
  const picture = pPr.child("a:buBlip");
  if (picture) {
    const mediaRef = mediaRels?.get(picture.child("a:blip")?.attr("r:embed") ?? "");
    return compact({ type: "char", char: PICTURE_BULLET, mediaRef });
  }
  const numbering = pPr.given("a:buAutoNum");
  if (!numbering) return undefined;
  const startAt = numbering.int("startAt") ?? 1;
  return { type: "number", numType: numbering.attr("type") || undefined, startAt: startAt > 1 ? startAt : undefined };
}
