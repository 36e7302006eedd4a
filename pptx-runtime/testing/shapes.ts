/** The XML of shapes for test decks. Texts aren't escaped, so tests can include markup. */

/** The x, y, width and height in EMU. */
export type Box = readonly [x: number, y: number, cx: number, cy: number];

const DEFAULT_BOX: Box = [914400, 914400, 3657600, 914400];

interface ElementOptions {
  /** The `p:cNvPr` id. */
  readonly id?: number;
  readonly name?: string;
  readonly box?: Box;
}

export interface ShapeOptions extends ElementOptions {
  readonly preset?: string;
  /** The attributes of `p:ph`. A placeholder without a `box` inherits its position and geometry. */
  readonly placeholder?: string;
  /** The children of `p:spPr` after the geometry: fill, outline and effects. */
  readonly properties?: string;
  /** Plain text with a line for each paragraph. */
  readonly text?: string;
  /** The XML of `a:p` elements, which replace `text`. */
  readonly paragraphs?: string;
  readonly bodyPr?: string;
}

export function solidFillXml(rgb: string): string {
  return `<a:solidFill><a:srgbClr val="${rgb}"/></a:solidFill>`;
}

export function paragraphsXml(text: string): string {
  const paragraph = (line: string) => `<a:p><a:r><a:rPr lang="en-US"/><a:t>${line}</a:t></a:r></a:p>`;
  return text.split("\n").map(paragraph).join("");
}

export function shapeXml(options: ShapeOptions = {}): string {
  const { placeholder, box, preset = "rect", properties = "", text, bodyPr = "<a:bodyPr/>" } = options;
  const paragraphs = options.paragraphs ?? (text === undefined ? undefined : paragraphsXml(text));
  const nvPr = placeholder === undefined ? "<p:nvPr/>" : `<p:nvPr><p:ph ${placeholder}/></p:nvPr>`;
  const frame = placeholder !== undefined && !box ? "" : frameXml(box, preset);
  const body = paragraphs === undefined ? "" : `<p:txBody>${bodyPr}<a:lstStyle/>${paragraphs}</p:txBody>`;
  return `<p:sp><p:nvSpPr>${cNvPr(options, "Shape")}<p:cNvSpPr/>${nvPr}</p:nvSpPr><p:spPr>${frame}${properties}</p:spPr>${body}</p:sp>`;
}

/** A picture. `embed` is the id of the slide's relationship to the image. */
export function pictureXml(embed: string, options: ElementOptions = {}): string {
  return (
    `<p:pic><p:nvPicPr>${cNvPr(options, "Picture")}<p:cNvPicPr/><p:nvPr/></p:nvPicPr>` +
    `<p:blipFill><a:blip r:embed="${embed}"/><a:stretch><a:fillRect/></a:stretch></p:blipFill>` +
    `<p:spPr>${frameXml(options.box, "rect")}</p:spPr></p:pic>`
  );
}

/** A group. The positions of its children are in the slide's coordinates. */
export function groupXml(children: readonly string[], options: ElementOptions = {}): string {
  const [x, y, cx, cy] = options.box ?? DEFAULT_BOX;
  return (
    `<p:grpSp><p:nvGrpSpPr>${cNvPr(options, "Group")}<p:cNvGrpSpPr/><p:nvPr/></p:nvGrpSpPr>` +
    `<p:grpSpPr><a:xfrm>${placeXml(options.box)}<a:chOff x="${x}" y="${y}"/><a:chExt cx="${cx}" cy="${cy}"/></a:xfrm></p:grpSpPr>` +
    `${children.join("")}</p:grpSp>`
  );
}

/** A table with rows and columns of the same size, and these texts in its cells. */
export function tableXml(rows: readonly (readonly string[])[], options: ElementOptions = {}): string {
  const [, , cx, cy] = options.box ?? DEFAULT_BOX;
  const columns = rows[0]?.length ?? 0;
  const cell = (text: string) =>
    `<a:tc><a:txBody><a:bodyPr/><a:lstStyle/>${paragraphsXml(text)}</a:txBody><a:tcPr/></a:tc>`;
  const row = (cells: readonly string[]) =>
    `<a:tr h="${Math.round(cy / rows.length)}">${cells.map(cell).join("")}</a:tr>`;
  const grid = `<a:gridCol w="${Math.round(cx / columns)}"/>`.repeat(columns);
  return (
    `<p:graphicFrame><p:nvGraphicFramePr>${cNvPr(options, "Table")}<p:cNvGraphicFramePr/><p:nvPr/></p:nvGraphicFramePr>` +
    `<p:xfrm>${placeXml(options.box)}</p:xfrm><a:graphic><a:graphicData uri="http://schemas.openxmlformats.org/drawingml/2006/table">` +
    `<a:tbl><a:tblPr/><a:tblGrid>${grid}</a:tblGrid>${rows.map(row).join("")}</a:tbl></a:graphicData></a:graphic></p:graphicFrame>`
  );
}

function cNvPr({ id = 2, name }: ElementOptions, kind: string): string {
  return `<p:cNvPr id="${id}" name="${name ?? `${kind} ${id}`}"/>`;
}

function placeXml([x, y, cx, cy]: Box = DEFAULT_BOX): string {
  return `<a:off x="${x}" y="${y}"/><a:ext cx="${cx}" cy="${cy}"/>`;
}

function frameXml(box: Box | undefined, preset: string): string {
  return `<a:xfrm>${placeXml(box)}</a:xfrm><a:prstGeom prst="${preset}"><a:avLst/></a:prstGeom>`;
}
