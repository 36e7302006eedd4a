/** Documents of other programs within a sheet. Their pictures stand in VML. */
import { xmlTag } from "../../../ooxml/portable.ts";
import type { OleObject } from "../model/features.ts";
import { vmlAnchor } from "./comments.ts";
import { textTag } from "./markup.ts";

const FIRST_ID = 2025;
const IDS_PER_SHEET = 1000;

export const oleShapeId = (sheetIndex: number, order: number) => FIRST_ID + IDS_PER_SHEET * sheetIndex + order;

export const OLE_SHAPE_TYPE = xmlTag(
  "v:shapetype",
  {
    id: "_x0000_t75",
    coordsize: "21600,21600",
    "o:spt": 75,
    "o:preferrelative": "t",
    path: "m,l,21600r21600,l21600,xe",
    filled: "f",
    stroked: "f",
  },
  '<v:stroke joinstyle="miter"/><v:path o:extrusionok="f" gradientshapeok="t" o:connecttype="rect"/><o:lock v:ext="edit" aspectratio="t"/>',
);

/** `picture` is the id of the drawing's relationship to the picture that the object shows. */
export function oleShapeXml({ from, to }: OleObject, id: number, order: number, picture: string): string {
  const data = `<x:SizeWithCells/>${textTag("x:Anchor", vmlAnchor(from, to))}<x:CF>Pict</x:CF><x:AutoPict/>`;
  return xmlTag(
    "v:shape",
    {
      id: `_x0000_s${id}`,
      type: "#_x0000_t75",
      style: `position:absolute;z-index:${order + 1}`,
      "o:insetmode": "auto",
    },
    xmlTag("v:imagedata", { "o:relid": picture, "o:title": "" }) + xmlTag("x:ClientData", { ObjectType: "Pict" }, data),
  );
}

/** `ids` are the sheet's links to the objects. */
export function oleObjectsXml(objects: readonly OleObject[], ids: readonly string[], sheetIndex: number): string {
  if (objects.length === 0 || ids.length === 0) return "";
  const entries = objects.map(({ progId = "Package", linkPath }, order) =>
    xmlTag("oleObject", {
      progId,
      shapeId: oleShapeId(sheetIndex, order),
      "r:id": ids[order],
      link: linkPath || undefined,
    }),
  );
  return xmlTag("oleObjects", {}, entries.join(""));
}
