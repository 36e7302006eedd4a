/** Adds new shapes, text boxes and freeforms. They have no `p:style`, so only the requested formats are visible. */

import { SIDE_NAMES } from "../../../../ooxml/drawing/portable.ts";
import { xmlTag } from "../../../../ooxml/index.ts";
import { compact } from "../../../../shared/index.ts";
import {
  ANCHOR_MAP,
  DEFAULT_BODY_INSETS,
  line,
  type ParagraphModel,
  type ShapeElement,
  type SlideModel,
  solid,
  type TextBodyModel,
} from "../../model/index.ts";
import { customGeometryXml } from "../geometry/custom-geometry.ts";
import { presetGeometryXml } from "../geometry/preset-geometry.ts";
import { offsetXml } from "../geometry/transform.ts";
import { opaqueFillXml, solidFillXml } from "../paint/fill.ts";
import { generateParagraphXml } from "../text/paragraph-xml.ts";
import { fromLineWidth } from "../units.ts";
import type { NewBodyProperties, NewElementSpec } from "./element-spec.ts";
import { appendElement, newCNvPrXml, newElementBase, nextCNvPrId } from "./insertion.ts";
import { LINE_KINDS, newLine } from "./line.ts";

const TEXT_BOX = "textbox";

/**
 * Adds a shape, text box, freeform or line. If a colour or the geometry is invalid, an error is thrown and the slide is
 * unchanged.
 */
export function addElement(slide: SlideModel, spec: NewElementSpec): ShapeElement {
  const lineKind = LINE_KINDS.get(spec.kind);
  return appendElement(slide, lineKind ? newLine(slide, spec, lineKind) : newShape(slide, spec));
}

function newShape(slide: SlideModel, spec: NewElementSpec): ShapeElement {
  const { kind, customGeometry, fillColor, stroke } = spec;
  return compact<ShapeElement>({
    ...newElementBase(slide, "spnew", buildSpXml(slide, spec), spec.offset),
    type: kind === TEXT_BOX ? "text" : "shape",
    txBox: kind === TEXT_BOX || undefined,
    presetGeometry: kind === TEXT_BOX || customGeometry ? undefined : kind,
    customGeometry: customGeometry && { ...customGeometry },
    fill: fillColor ? solid(fillColor) : undefined,
    stroke: stroke && line(stroke.color, fromLineWidth(stroke.widthEmu)),
    text: textBodyModel(spec),
  });
}

function buildSpXml(slide: SlideModel, spec: NewElementSpec): string {
  const { customGeometry, fillColor, stroke } = spec;
  const isTextBox = spec.kind === TEXT_BOX;
  const id = nextCNvPrId(slide);
  const cNvPr = newCNvPrXml(id, `${isTextBox ? "TextBox" : "Shape"} ${id}`);
  const geometry = customGeometry
    ? customGeometryXml(customGeometry)
    : presetGeometryXml(isTextBox ? "rect" : spec.kind);
  const fill = fillColor ? solidFillXml(fillColor) : "";
  const outline = stroke ? `<a:ln w="${fromLineWidth(stroke.widthEmu)}">${opaqueFillXml(stroke.color)}</a:ln>` : "";
  const paragraphs = paragraphsOrBlank(spec).map((paragraph) => generateParagraphXml(paragraph));
  return (
    `<p:sp><p:nvSpPr>${cNvPr}<p:cNvSpPr${isTextBox ? ' txBox="1"' : ""}/><p:nvPr/></p:nvSpPr>` +
    `<p:spPr><a:xfrm>${offsetXml(spec.offset)}</a:xfrm>${geometry}${fill}${outline}</p:spPr>` +
    `<p:txBody>${buildBodyPrXml(bodyPropertiesOf(spec))}<a:lstStyle/>${paragraphs.join("")}</p:txBody></p:sp>`
  );
}

function paragraphsOrBlank(spec: NewElementSpec): ParagraphModel[] {
  return spec.paragraphs?.length ? spec.paragraphs : [{ runs: [{ text: "" }] }];
}

/** The text properties. By default, a shape's text is centred vertically, and that of a text box starts at the top. */
function bodyPropertiesOf({ kind, paragraphs, bodyPr }: NewElementSpec): NewBodyProperties {
  const centred = kind !== TEXT_BOX && paragraphs?.length;
  return compact<NewBodyProperties>({ ...bodyPr, anchor: bodyPr?.anchor ?? (centred ? "ctr" : undefined) });
}

function buildBodyPrXml({ wrap, anchor, insetsEmu }: NewBodyProperties): string {
  const insets = insetsEmu && Object.fromEntries(SIDE_NAMES.map((side) => [`${side}Ins`, Math.round(insetsEmu[side])]));
  return xmlTag("a:bodyPr", { wrap: wrap ?? "square", rtlCol: 0, ...insets, anchor: anchor || undefined });
}

function textBodyModel(spec: NewElementSpec): TextBodyModel {
  const { wrap, anchor, insetsEmu } = bodyPropertiesOf(spec);
  return compact<TextBodyModel>({
    paragraphs: paragraphsOrBlank(spec),
    anchor: anchor && (ANCHOR_MAP.get(anchor) ?? "top"),
    insets: { ...(insetsEmu ?? DEFAULT_BODY_INSETS) },
    autofit: "none",
    wrap: wrap !== "none",
  });
}
