import type { XmlElement } from "../../../../ooxml/index.ts";
import type { ThemeModel } from "../../../../pptx-runtime/pptx-engine/index.ts";
import { compact, getOrCreate } from "../../../../shared/index.ts";
import {
  type ChartSummary,
  type DrawingAnchor,
  drawingPathSchema,
  MAX_DRAWING_INDEX,
  type VisualObject,
} from "../../../../shared/workbook/index.ts";
import type { PackageSheet, WorkbookParts } from "../../package/index.ts";
import { childrenOf, positive } from "../attributes.ts";
import { readChart } from "./chart.ts";
import { mediaTypeOf } from "./media.ts";
import { anchorOfBox, type Box, boxOf, boxOfAnchor, type Grid, readAnchor, rotatedBounds } from "./placement.ts";
import { readFrame, readShape } from "./shape.ts";

interface Drawing {
  readonly parts: WorkbookParts;
  readonly path: string;
  readonly theme: ThemeModel | undefined;
  readonly grid: Grid;
  readonly charts: Map<string, ChartSummary>;
}

type Content = Omit<VisualObject, "id" | "sheetId" | "anchor">;
type Placed = Content & { anchor: DrawingAnchor };

/** What a chart sheet's chart gets when the file gives it no size: about a page. */
const PAGE: Box = { x: 0, y: 0, width: 8_670_000, height: 6_290_000 };

export function readVisuals(
  parts: WorkbookParts,
  sheet: PackageSheet,
  grid: Grid,
  theme: ThemeModel | undefined,
): VisualObject[] {
  const path = parts.linked(sheet.path, "drawing")[0];
  if (!path) return [];
  const drawing = { parts, path, theme, grid, charts: new Map() };
  const anchors = childrenOf(parts.root(path)).filter(({ name }) => name.endsWith("Anchor"));
  return anchors.flatMap((element, index) => {
    const unsized = sheet.kind === "chartsheet" && !element.child("ext")?.int("cx");
    const anchor = unsized ? anchorOfBox(PAGE, grid) : readAnchor(element, grid);
    // An edit moves or removes a whole anchor, so the members of a group are shown but can't be addressed.
    const editable = !element.child("grpSp") && index <= MAX_DRAWING_INDEX && drawingPathSchema.safeParse(path).success;
    return childrenOf(element)
      .flatMap((object) => placed(object, anchor, drawing))
      .map((visual, member) =>
        compact({
          id: `${sheet.id}-visual-${index}${member ? `-${member}` : ""}`,
          sheetId: sheet.id,
          ...visual,
          ...(editable && { drawingPath: path, drawingIndex: index }),
        }),
      );
  });
}

function placed(object: XmlElement, anchor: DrawingAnchor, drawing: Drawing): Placed[] {
  const properties = object.children[0]?.child("cNvPr");
  if (properties?.flag("hidden")) return [];
  if (object.name === "grpSp") return membersOf(object, boxOfAnchor(anchor, drawing.grid), drawing);
  const content = contentOf(object, drawing);
  if (!content) return [];
  const { rotation, frameWidth, frameHeight } = content;
  const turned =
    rotation &&
    frameWidth &&
    frameHeight &&
    rotatedBounds(boxOfAnchor(anchor, drawing.grid), frameWidth, frameHeight, rotation);
  return [{ ...content, name: properties?.attr("name"), anchor: turned ? anchorOfBox(turned, drawing.grid) : anchor }];
}

function membersOf(group: XmlElement, outer: Box, drawing: Drawing): Placed[] {
  const space = group.at("grpSpPr", "xfrm");
  const inner = boxOf(space?.child("chOff"), space?.child("chExt"));
  const [scaleX, scaleY] = [
    inner.width ? outer.width / inner.width : 1,
    inner.height ? outer.height / inner.height : 1,
  ];
  return childrenOf(group).flatMap((member) => {
    const frame = member.at("spPr", "xfrm") ?? member.at("grpSpPr", "xfrm") ?? member.child("xfrm");
    if (!frame || member.name === "grpSpPr") return [];
    const own = boxOf(frame.child("off"), frame.child("ext"));
    const box = {
      x: outer.x + (own.x - inner.x) * scaleX,
      y: outer.y + (own.y - inner.y) * scaleY,
      width: own.width * scaleX,
      height: own.height * scaleY,
    };
    if (member.name === "grpSp") return membersOf(member, box, drawing);
    return placed(member, anchorOfBox(box, drawing.grid), drawing).map((visual) => {
      const size = { frameWidth: positive(box.width), frameHeight: positive(box.height) };
      return {
        ...visual,
        ...size,
        anchor: anchorOfBox(rotatedBounds(box, box.width, box.height, visual.rotation ?? 0), drawing.grid),
      };
    });
  });
}

function contentOf(object: XmlElement, { parts, path, theme, charts }: Drawing): Content | undefined {
  if (object.name === "sp" || object.name === "cxnSp") return { kind: "shape", ...readShape(object, theme) };
  const media = parts.linkOf(path, object.at("blipFill", "blip"), "embed");
  if (media && !media.external && parts.entry(media.target))
    return { kind: "image", mediaPath: media.target, mediaType: mediaTypeOf(media.target), ...readFrame(object) };
  const link = parts.linkOf(path, object.at("graphic", "graphicData", "chart"));
  if (link?.kind !== "chart" || !parts.entry(link.target)) return undefined;
  return {
    kind: "chart",
    chartPath: link.target,
    chart: getOrCreate(charts, link.target, () => readChart(parts.root(link.target), theme)),
  };
}
