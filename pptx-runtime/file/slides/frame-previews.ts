/** Reads the previews that are shown in place of diagrams and embedded objects. They are never written. */

import { tryParseXml, type XmlElement } from "../../../ooxml/index.ts";
import {
  diagramGround,
  diagramTextColors,
  findDescendantPic,
  layoutDiagramFallback,
  parseDiagramDrawing,
} from "../diagrams/index.ts";
import {
  detachedAnchor,
  type ElementAnchor,
  type ElementTransform,
  hasVisibleText,
  type PictureElement,
  parsePicture,
  type ShapeElement,
  type SlideParseContext,
  uid,
} from "../model/index.ts";
import { markupWeight } from "./frame-weight.ts";

/** The diagram as it was last drawn. Without a usable drawing, it is laid out from its data. */
export function diagramPreview(
  data: XmlElement,
  frame: ElementTransform,
  ctx: SlideParseContext,
): ShapeElement[] | undefined {
  const shapes = diagramShapes(data, frame, ctx);
  const dataXml = ctx.diagramDatas?.get(data.child("dgm:relIds")?.attr("r:dm") ?? "");
  const ground = dataXml === undefined ? undefined : diagramGround(dataXml, frame.offset, ctx);
  return ground ? [ground, ...(shapes ?? [])] : shapes;
}

function diagramShapes(data: XmlElement, frame: ElementTransform, ctx: SlideParseContext): ShapeElement[] | undefined {
  const relId = (name: string) => data.child("dgm:relIds")?.attr(name) ?? "";
  const dataId = relId("r:dm");
  const dataXml = ctx.diagramDatas?.get(dataId);
  const colorsXml = ctx.diagramColors?.get(relId("r:cs"));

  const drawingXml = ctx.diagramDrawings?.get(dataId);
  ctx.weighFrame?.(markupWeight(dataXml) + markupWeight(drawingXml));
  let drawn: ShapeElement[] | undefined = drawingXml ? [] : undefined;
  if (drawingXml && mayHoldShapes(drawingXml)) {
    const drawingCtx = { ...ctx, mediaRels: ctx.diagramMediaRels?.get(dataId) ?? ctx.mediaRels };
    drawn = parseDiagramDrawing(drawingXml, drawingCtx, diagramTextColors(dataXml, colorsXml, ctx));
    if (drawn.length > 1 || drawn.some(hasVisibleText)) return drawn;
  }
  if (!dataXml) return drawn;

  const layoutXml = ctx.diagramLayouts?.get(relId("r:lo"));
  const { cx, cy } = frame.offset;
  const styleXml = ctx.diagramStyles?.get(relId("r:qs"));
  const id = shortLayoutId(layoutXml);
  const laidOut = layoutDiagramFallback(dataXml, ctx, cx, cy, id, colorsXml, layoutXml, styleXml);
  return laidOut.length > 0 ? laidOut : drawn;
}

/**
 * Whether a drawing might have shapes. Many are empty, and finding the text colours requires parsing two larger parts.
 */
function mayHoldShapes(drawingXml: string): boolean {
  return /:sp\b/.test(drawingXml);
}

function shortLayoutId(layoutXml: string | undefined): string | undefined {
  return /\buniqueId="([^"]+)"/
    .exec(layoutXml ?? "")?.[1]
    ?.split("/")
    .at(-1);
}

/** The picture of the object or, in older files, the image of its VML shape. */
export function olePreview(
  data: XmlElement,
  anchor: ElementAnchor,
  transform: ElementTransform,
  ctx: SlideParseContext,
): PictureElement | undefined {
  const picture = findDescendantPic(data);
  if (picture?.at("p:blipFill", "a:blip")?.attr("r:embed") !== undefined) return parsePicture(picture, anchor, ctx);
  const mediaRef = ctx.vmlPreviews?.get(findOleObject(data)?.attr("spid") ?? "");
  return mediaRef ? { id: uid("olepic"), type: "picture", anchor, transform, mediaRef } : undefined;
}

/** The pictures of form controls. `suffix` is the slide's XML after its shape tree. */
export function controlPreviews(suffix: string, ctx: SlideParseContext): PictureElement[] | undefined {
  const markup = /<p:controls[\s>].*<\/p:controls>/s.exec(suffix)?.[0];
  const picturesIn = (node: XmlElement): XmlElement[] =>
    node.name === "p:control" ? node.all("p:pic") : node.children.flatMap(picturesIn);
  const root = markup === undefined ? undefined : tryParseXml(markup);
  const pictures = root ? picturesIn(root).map((picture) => parsePicture(picture, detachedAnchor(), ctx)) : [];
  return pictures.length > 0 ? pictures : undefined;
}

function findOleObject(data: XmlElement): XmlElement | undefined {
  const alternatives = data.child("mc:AlternateContent");
  const choices = alternatives?.all("mc:Choice") ?? [];
  const onlyChoice = choices.length === 1 ? choices[0] : undefined;
  return data.child("p:oleObj") ?? onlyChoice?.child("p:oleObj") ?? alternatives?.at("mc:Fallback", "p:oleObj");
}
