/** The default content of test decks. */
import { shapeXml } from "./shapes.ts";

export const NAMESPACES =
  'xmlns:a="http://schemas.openxmlformats.org/drawingml/2006/main" ' +
  'xmlns:r="http://schemas.openxmlformats.org/officeDocument/2006/relationships" ' +
  'xmlns:p="http://schemas.openxmlformats.org/presentationml/2006/main"';

export const THEME_COLORS = {
  dk1: "000000",
  lt1: "FFFFFF",
  dk2: "44546A",
  lt2: "E7E6E6",
  accent1: "4472C4",
  accent2: "ED7D31",
  accent3: "A5A5A5",
  accent4: "FFC000",
  accent5: "5B9BD5",
  accent6: "70AD47",
  hlink: "0563C1",
  folHlink: "954F72",
};

export function themeXml(colors: Partial<typeof THEME_COLORS> = {}): string {
  const scheme = Object.entries({ ...THEME_COLORS, ...colors })
    .map(([slot, rgb]) => `<a:${slot}><a:srgbClr val="${rgb}"/></a:${slot}>`)
    .join("");
  const font = (latin: string) => `<a:latin typeface="${latin}"/><a:ea typeface=""/><a:cs typeface=""/>`;
  const fill = '<a:solidFill><a:schemeClr val="phClr"/></a:solidFill>';
  const lines = [6350, 12700, 19050].map((width) => `<a:ln w="${width}">${fill}</a:ln>`).join("");
  return (
    `<a:theme ${NAMESPACES} name="Test"><a:themeElements><a:clrScheme name="Test">${scheme}</a:clrScheme>` +
    `<a:fontScheme name="Test"><a:majorFont>${font("Calibri Light")}</a:majorFont><a:minorFont>${font("Calibri")}</a:minorFont></a:fontScheme>` +
    `<a:fmtScheme name="Test"><a:fillStyleLst>${fill.repeat(3)}</a:fillStyleLst><a:lnStyleLst>${lines}</a:lnStyleLst>` +
    `<a:effectStyleLst>${"<a:effectStyle><a:effectLst/></a:effectStyle>".repeat(3)}</a:effectStyleLst>` +
    `<a:bgFillStyleLst>${fill.repeat(3)}</a:bgFillStyleLst></a:fmtScheme></a:themeElements></a:theme>`
  );
}

export const COLOR_MAP =
  '<p:clrMap bg1="lt1" tx1="dk1" bg2="lt2" tx2="dk2" accent1="accent1" accent2="accent2" accent3="accent3" ' +
  'accent4="accent4" accent5="accent5" accent6="accent6" hlink="hlink" folHlink="folHlink"/>';

function firstLevel(size: number, font: "mj" | "mn"): string {
  const color = '<a:solidFill><a:schemeClr val="tx1"/></a:solidFill>';
  return `<a:lvl1pPr><a:defRPr sz="${size}">${color}<a:latin typeface="+${font}-lt"/></a:defRPr></a:lvl1pPr>`;
}

export const TEXT_STYLES =
  `<p:txStyles><p:titleStyle>${firstLevel(4400, "mj")}</p:titleStyle><p:bodyStyle>${firstLevel(2800, "mn")}</p:bodyStyle>` +
  `<p:otherStyle>${firstLevel(1800, "mn")}</p:otherStyle></p:txStyles>`;

export const MASTER_SHAPES = [
  shapeXml({
    id: 2,
    name: "Title",
    placeholder: 'type="title"',
    box: [838200, 365125, 10515600, 1325563],
    text: "Title",
  }),
  shapeXml({
    id: 3,
    name: "Body",
    placeholder: 'type="body" idx="1"',
    box: [838200, 1825625, 10515600, 4351338],
    text: "Body",
  }),
];

export const LAYOUT_SHAPES = [
  shapeXml({ id: 2, name: "Title", placeholder: 'type="title"', text: "Title" }),
  shapeXml({ id: 3, name: "Content", placeholder: 'idx="1"', text: "Content" }),
];

/** A red picture with a single pixel. */
export const TINY_PNG = new Uint8Array(
  Buffer.from(
    "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP4z8DwHwAFAAH/VscvDQAAAABJRU5ErkJggg==",
    "base64",
  ),
);
