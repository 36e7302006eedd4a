import type { ThemeModel } from "../../../../ooxml/drawing/portable.ts";
import { type PartSource, readablePartTop, type XmlElement } from "../../../../ooxml/index.ts";
import { compact, unlessEmpty } from "../../../../shared/index.ts";
import { parseXfrm } from "../drawing/transform.ts";
import type { MediaRels } from "../records/context.ts";
import type { PlaceholderEntry, PlaceholderMap } from "../records/inheritance.ts";
import { ANCHOR_MAP, statedAutofit, statedInsets } from "../text/body-properties.ts";
import { parseLstStyleLevels } from "../text/list-styles.ts";
import { UNTYPED_PLACEHOLDER } from "./matching.ts";

const FILL_ELEMENTS = new Set(["a:solidFill", "a:gradFill", "a:blipFill", "a:pattFill", "a:noFill"]);

/**
 * The top-level placeholders of a layout or master. Empty if the part can't be parsed. The colours and fonts of their
 * list styles are resolved with `theme` and its colour map, and pictures with the part's own `mediaRels`.
 */
export function parsePlaceholderMap(
  part: PartSource | undefined,
  theme?: ThemeModel,
  mediaRels?: MediaRels,
): PlaceholderMap {
  const top = readablePartTop(part);
  const tree = (top?.child("p:sldLayout") ?? top?.child("p:sldMaster"))?.at("p:cSld", "p:spTree");
  return { entries: (tree?.all("p:sp") ?? []).flatMap((shape) => parseEntry(shape, theme, mediaRels) ?? []) };
}

function parseEntry(shape: XmlElement, theme?: ThemeModel, mediaRels?: MediaRels): PlaceholderEntry | undefined {
  const ph = shape.at("p:nvSpPr", "p:nvPr", "p:ph");
  if (!ph) return undefined;
  const spPr = shape.child("p:spPr");
  const xfrm = spPr?.child("a:xfrm");
  const bodyPr = shape.at("p:txBody", "a:bodyPr");
  const inheritable = unlessEmpty({
    transform: xfrm?.child("a:off") || xfrm?.child("a:ext") ? parseXfrm(xfrm) : undefined,
    textStyle: parseLstStyleLevels(shape.at("p:txBody", "a:lstStyle"), theme, mediaRels),
    anchor: ANCHOR_MAP.get(bodyPr?.attr("anchor")),
    insets: statedInsets(bodyPr),
    fillSpPr: spPr?.children.some(({ name }) => FILL_ELEMENTS.has(name)) ? spPr : undefined,
    geometry: statedGeometry(spPr),
  });
  const identity = compact({
    type: ph.attr("type") ?? UNTYPED_PLACEHOLDER,
    idx: ph.attr("idx") ?? "",
    autofit: statedAutofit(bodyPr),
    isCentered: bodyPr?.flag("anchorCtr"),
    bodyPr,
    spPr,
  });
  return inheritable ? { ...identity, ...inheritable } : { ...identity, bare: true };
}

function statedGeometry(spPr: XmlElement | undefined): XmlElement | undefined {
  const preset = spPr?.child("a:prstGeom");
  const prst = preset?.attr("prst");
  return spPr?.given("a:custGeom") ?? (prst && prst !== "rect" ? preset : undefined);
}
