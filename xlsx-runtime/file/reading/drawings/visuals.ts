import type { ThemeModel } from "../../../../ooxml/drawing/portable.ts";
import type { XmlElement } from "../../../../ooxml/index.ts";
import { compact, getOrCreate, ownGrowth, RADIANS_PER_DEGREE } from "../../../../shared/index.ts";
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
import {
  anchorOfBox,
  type Box,
  boxOf,
  boxOfAnchor,
  frameOfAnchorBox,
  type Grid,
  readAnchor,
  rotatedBounds,
} from "./placement.ts";
import { readFrame, readShape, transformOf } from "./shape.ts";

interface Drawing {
  readonly parts: WorkbookParts;
  readonly path: string;
  readonly theme: ThemeModel | undefined;
  readonly grid: Grid;
  readonly charts: Map<string, ChartSummary>;
}

type Content = Omit<VisualObject, "id" | "sheetId" | "anchor">;
type Placed = Content & { anchor: DrawingAnchor };

interface Framed {
  readonly content: Content;
  /** The object's box on the sheet, before its rotation. */
  readonly frame: Box;
}

/** The default size for the chart of a chart sheet, which is about a page. */
const PAGE: Box = { x: 0, y: 0, width: 8_670_000, height: 6_290_000 };

/** The behaviour of objects that only have a position when rows or columns are inserted. */
const EDIT_AS: Readonly<Record<string, string>> = { oneCellAnchor: "oneCell", absoluteAnchor: "absolute" };

export function readVisuals(
  parts: WorkbookParts,
  sheet: PackageSheet,
  frame: XmlElement,
  grid: Grid,
  theme: ThemeModel | undefined,
): VisualObject[] {
  // A sheet can also link to drawings that it doesn't show.
  const path = parts.linkOf(sheet.path, frame.child("drawing"))?.target;
  if (!path) return [];
  const drawing = { parts, path, theme, grid, charts: new Map() };
  const root = parts.root(path);
  const anchors = childrenOf(root).filter(({ name }) => name.endsWith("Anchor"));
  const withoutFallback = new Set(root?.children);
  return anchors.flatMap((element, index) => {
    const unsized = sheet.kind === "chartsheet" && !element.child("ext")?.int("cx");
    const anchor = unsized ? anchorOfBox(PAGE, grid) : readAnchor(element, grid);
    // Whether an object can be edited. Edits always change a whole anchor. So this excludes members of groups, and
    // objects with a second anchor for older programs.
    const whole = !element.child("grpSp") && withoutFallback.has(element);
    const unlocked = element.child("clientData")?.flag("fLocksWithSheet") === false;
    const editable = whole && index <= MAX_DRAWING_INDEX && drawingPathSchema.safeParse(path).success;
    const editAs = EDIT_AS[element.name] ?? element.attr("editAs");
    return childrenOf(element)
      .flatMap((object) => placed(object, anchor, drawing, !unsized && !element.child("to")))
      .map((visual, member) =>
        compact({
          id: `${sheet.id}-visual-${index}${member ? `-${member}` : ""}`,
          sheetId: sheet.id,
          ...visual,
          ...(unlocked && { unlocked }),
          ...((editAs === "oneCell" || editAs === "absolute") && { editAs }),
          ...(editable && { drawingPath: path, drawingIndex: index }),
        }),
      );
  });
}

/** `keepsSize` says that the file has the size of the object, and not its end. */
function placed(object: XmlElement, anchor: DrawingAnchor, drawing: Drawing, keepsSize: boolean): Placed[] {
  const { grid } = drawing;
  const box = boxOfAnchor(anchor, grid);
  if (object.name === "grpSp")
    return framed(object, frameOfAnchorBox(box, readFrame(object).rotation), drawing).map(({ content, frame }) => ({
      ...content,
      frameWidth: positive(frame.width),
      frameHeight: positive(frame.height),
      anchor: anchorOfBox(rotatedBounds(frame, frame.width, frame.height, content.rotation ?? 0), grid),
    }));
  return framed(object, box, drawing).map(({ content }) => {
    const { rotation, frameWidth, frameHeight } = content;
    const turned = rotation && frameWidth && frameHeight && rotatedBounds(box, frameWidth, frameHeight, rotation);
    const { width, height } = turned || box;
    return {
      ...content,
      anchor: turned ? anchorOfBox(turned, grid) : anchor,
      ...(keepsSize && width > 0 && height > 0 && { ownSize: { width, height } }),
    };
  });
}

function framed(object: XmlElement, frame: Box, drawing: Drawing): Framed[] {
  const properties = object.children[0]?.child("cNvPr");
  if (properties?.flag("hidden")) return [];
  if (object.name === "grpSp") return membersOf(object, frame, drawing);
  const content = contentOf(object, drawing);
  return content ? [{ content: { ...content, name: properties?.attr("name") }, frame }] : [];
}

function membersOf(group: XmlElement, outer: Box, drawing: Drawing): Framed[] {
  const space = transformOf(group);
  const inner = boxOf(space?.child("chOff"), space?.child("chExt"));
  const scaleX = inner.width ? outer.width / inner.width : 1;
  const scaleY = inner.height ? outer.height / inner.height : 1;
  const pose = readFrame(group);
  return childrenOf(group).flatMap((member) => {
    const transform = member.name === "grpSpPr" ? undefined : transformOf(member);
    if (!transform) return [];
    const own = boxOf(transform.child("off"), transform.child("ext"));
    const [growthW, growthH] = ownGrowth(readFrame(member).rotation ?? 0, scaleX, scaleY);
    const [width, height] = [own.width * growthW, own.height * growthH];
    const frame = {
      x: outer.x + (own.x + own.width / 2 - inner.x) * scaleX - width / 2,
      y: outer.y + (own.y + own.height / 2 - inner.y) * scaleY - height / 2,
      width,
      height,
    };
    return framed(member, frame, drawing).map((one) => transformedWithGroup(one, outer, pose));
  });
}

/** Members of a group are mirrored first, and then rotated around its centre. */
function transformedWithGroup({ content, frame }: Framed, group: Box, pose: Partial<Content>): Framed {
  const { flipH = false, flipV = false, rotation = 0 } = pose;
  const [centreX, centreY] = [group.x + group.width / 2, group.y + group.height / 2];
  const x = (frame.x + frame.width / 2 - centreX) * (flipH ? -1 : 1);
  const y = (frame.y + frame.height / 2 - centreY) * (flipV ? -1 : 1);
  const [cos, sin] = [Math.cos(rotation * RADIANS_PER_DEGREE), Math.sin(rotation * RADIANS_PER_DEGREE)];
  return {
    content: {
      ...content,
      flipH: flipH !== (content.flipH ?? false) || undefined,
      flipV: flipV !== (content.flipV ?? false) || undefined,
      rotation: (rotation + (content.rotation ?? 0) * (flipH === flipV ? 1 : -1)) % 360 || undefined,
    },
    frame: {
      ...frame,
      x: centreX + x * cos - y * sin - frame.width / 2,
      y: centreY + x * sin + y * cos - frame.height / 2,
    },
  };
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
