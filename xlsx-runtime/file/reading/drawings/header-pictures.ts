import { tryParseXml, type XmlElement } from "../../../../ooxml/portable.ts";
import { compact } from "../../../../shared/index.ts";
import { HEADER_PICTURE_PLACES, type HeaderPicture, PAGE_MARGINS } from "../../../../shared/workbook/index.ts";
import type { WorkbookParts } from "../../package/index.ts";
import { atLeast, finite, positive } from "../attributes.ts";

const POINTS: Readonly<Record<string, number>> = { pt: 1, pc: 12, in: 72, cm: 72 / 2.54, mm: 72 / 25.4, px: 0.75 };

function pointsOf(style: string, side: "width" | "height"): number | undefined {
  const [, length, unit = "px"] = new RegExp(`(?:^|;)\\s*${side}:\\s*([\\d.]+)([a-z]+)?`, "i").exec(style) ?? [];
  return positive((finite(length) ?? 0) * (POINTS[unit.toLowerCase()] ?? 0));
}

/**
 * Reads the pictures of headers and footers. They are in a separate drawing, and named by their positions: "LH" is on
 * the left of the header.
 */
export function readHeaderPictures(parts: WorkbookParts, sheetPath: string, sheet: XmlElement): HeaderPicture[] {
  const path = parts.linkOf(sheetPath, sheet.child("legacyDrawingHF"))?.target;
  const margins = sheet.child("pageMargins");
  // VML isn't always well-formed XML.
  const drawing = tryParseXml(parts.text(path) ?? "", { localNames: true })?.children[0];
  const shapes = drawing?.all("shape") ?? [];
  return HEADER_PICTURE_PLACES.flatMap((place) => {
    const shape = shapes.find((one) => one.attr("id") === place);
    const image = shape?.child("imagedata");
    const media = path && parts.linkOf(path, image, "relid");
    const style = shape?.attr("style") ?? "";
    const [width, height] = [pointsOf(style, "width"), pointsOf(style, "height")];
    if (!media || media.external || !parts.entry(media.target) || !width || !height) return [];
    const edge = place.endsWith("H") ? "header" : "footer";
    const fromEdge = atLeast(0, finite(margins?.attr(edge))) ?? PAGE_MARGINS.normal[edge];
    return [compact({ place, id: media.target, width, height, fromEdge, opacity: opacityOf(image) })];
  });
}

/**
 * The opacity of a picture. Watermarks have a lower contrast and a higher brightness, which is the same as a white
 * overlay.
 */
function opacityOf(image: XmlElement | undefined): number | undefined {
  const [gain, brightness] = ["gain", "blacklevel"].map((name) => {
    const written = image?.attr(name);
    return written?.endsWith("f") ? (finite(written.slice(0, -1)) ?? 0) / 65536 : finite(written);
  });
  return gain && gain > 0 && gain < 1 && (brightness ?? 0) > 0 ? gain : undefined;
}
