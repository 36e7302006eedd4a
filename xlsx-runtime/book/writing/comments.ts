/** Notes on cells: their texts in one part, and their boxes in another, in VML. */
import { escapeXmlText, xmlTag } from "../../../ooxml/portable.ts";
import { EMU_PER_PX } from "../../../shared/index.ts";
import { addressOf } from "../model/addresses.ts";
import type { CellComment, RichTextRun } from "../model/cell.ts";
import type { AnchorMarker } from "../model/features.ts";
import { colorXml, mainPart, storedText, textTag, valTag } from "./markup.ts";
import { underlineXml } from "./style-pieces.ts";

export interface PlacedComment {
  readonly row: number;
  readonly col: number;
  readonly comment: CellComment;
}

const preserved = (text: string) => textTag("t", storedText(text)).replace(/^<t/, '<t xml:space="preserve"');

function runXml({ text, font = {} }: RichTextRun): string {
  const properties =
    (font.bold ? "<b/>" : "") +
    (font.italic ? "<i/>" : "") +
    underlineXml(font) +
    (font.strike ? "<strike/>" : "") +
    valTag("sz", font.size) +
    colorXml("color", font.color) +
    valTag("rFont", font.name) +
    valTag("family", font.family);
  return xmlTag("r", {}, (properties && xmlTag("rPr", {}, properties)) + preserved(text));
}

export function buildCommentsXml(comments: readonly PlacedComment[]): string {
  const authors = [...new Set(comments.map(({ comment }) => comment.author ?? ""))];
  const list = comments.map(({ row, col, comment }) => {
    const { author = "", text, richText = [] } = comment;
    const runs = richText.length > 0 ? richText.map(runXml).join("") : `<r>${preserved(text)}</r>`;
    return xmlTag("comment", { ref: addressOf(row, col), authorId: authors.indexOf(author) }, `<text>${runs}</text>`);
  });
  const names = authors.map((author) => `<author>${escapeXmlText(storedText(author))}</author>`);
  return mainPart("comments", xmlTag("authors", {}, names.join("")) + xmlTag("commentList", {}, list.join("")));
}

const SHAPES_PER_SHEET = 1000;
export const firstShapeId = (sheetIndex: number) => 1025 + SHAPES_PER_SHEET * sheetIndex;

export const VML_NAMESPACES = {
  "xmlns:v": "urn:schemas-microsoft-com:vml",
  "xmlns:o": "urn:schemas-microsoft-com:office:office",
  "xmlns:x": "urn:schemas-microsoft-com:office:excel",
};

const LAYOUT = xmlTag("o:shapelayout", { "v:ext": "edit" }, xmlTag("o:idmap", { "v:ext": "edit", data: 1 }));
const SHAPE_TYPE = { coordsize: "21600,21600", path: "m,l,21600r21600,l21600,xe" };
const NOTE_TYPE = xmlTag(
  "v:shapetype",
  { id: "_x0000_t202", coordsize: SHAPE_TYPE.coordsize, "o:spt": 202, path: SHAPE_TYPE.path },
  '<v:stroke joinstyle="miter"/><v:path gradientshapeok="t" o:connecttype="rect"/>',
);
const CONTROL_TYPE = xmlTag(
  "v:shapetype",
  { id: "_x0000_t201", coordsize: SHAPE_TYPE.coordsize, "o:spt": 201, path: SHAPE_TYPE.path },
  '<v:stroke joinstyle="miter"/><v:path shadowok="f" o:extrusionok="f" strokeok="f" fillok="f" o:connecttype="rect"/><o:lock v:ext="edit" shapetype="t"/>',
);

/** The box of one note. `order` counts the sheet's notes from 0. */
export function noteShapeXml({ row, col, comment }: PlacedComment, sheetIndex: number, order: number): string {
  const style = [
    "position:absolute",
    `margin-left:${(col + 1) * 64}pt`,
    `margin-top:${(row - 1) * 20}pt`,
    "width:108pt",
    "height:59.25pt",
    `z-index:${order + 1}`,
    `visibility:${comment.visible ? "visible" : "hidden"}`,
  ];
  const anchor = [col + 1, 15, row - 1, 10, col + 3, 15, row + 4, 4].join(",");
  const data =
    `<x:MoveWithCells/><x:SizeWithCells/><x:Anchor>${anchor}</x:Anchor><x:AutoFill>False</x:AutoFill>` +
    `<x:Row>${row - 1}</x:Row><x:Column>${col - 1}</x:Column>${comment.visible ? "<x:Visible/>" : ""}`;
  const attributes = {
    id: `_x0000_s${firstShapeId(sheetIndex) + order}`,
    type: "#_x0000_t202",
    style: style.join(";"),
    fillcolor: "#ffffe1",
    "o:insetmode": "auto",
  };
  return xmlTag(
    "v:shape",
    attributes,
    '<v:fill color2="#ffffe1"/><v:shadow color="black" obscured="t"/><v:path o:connecttype="none"/>' +
      '<v:textbox style="mso-direction-alt:auto"><div style="text-align:left"></div></v:textbox>' +
      xmlTag("x:ClientData", { ObjectType: "Note" }, data),
  );
}

export function buildVmlXml(comments: readonly PlacedComment[], sheetIndex: number): string {
  const shapes = comments.map((comment, order) => noteShapeXml(comment, sheetIndex, order));
  return xmlTag("xml", VML_NAMESPACES, LAYOUT + NOTE_TYPE + shapes.join(""));
}

/** Like `buildVmlXml`, for a sheet that also has form controls or embedded objects. Expects the XML of each shape. */
export function buildVmlWithControls(notes: readonly string[], controls: readonly string[]): string {
  return xmlTag("xml", VML_NAMESPACES, [LAYOUT + NOTE_TYPE + CONTROL_TYPE, ...notes, ...controls].join("\n"));
}

/** The position of a shape, in the pixels of VML. */
export function vmlAnchor(from: AnchorMarker, to: AnchorMarker): string {
  const pixels = (emu = 0) => Math.round(emu / EMU_PER_PX);
  return [from, to].flatMap(({ col, colOff, row, rowOff }) => [col, pixels(colOff), row, pixels(rowOff)]).join(", ");
}
