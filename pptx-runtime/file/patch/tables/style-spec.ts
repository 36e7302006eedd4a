/** The description of a table's look by agents, ops and the editor, and its validation. */
import { compact, EMU_PER_PX, isRecord } from "../../../../shared/index.ts";

/** The format of a part of the table. Colours are "#RRGGBB". */
export interface TableStyleRegion {
  fill: string;
  text: string;
  bold?: boolean;
}

const BORDER_MODES = ["horizontal", "all", "outer", "none"] as const;
/** The lines of a table. "horizontal" ones are part of the style, and all others belong to the cells. */
export type TableBorderMode = (typeof BORDER_MODES)[number];

export interface TableStyleSpec {
  /** The header row, which is bold by default. */
  header: TableStyleRegion;
  /** The fill of every other row. */
  band?: string | null;
  body?: { fill?: string; text?: string };
  firstCol?: TableStyleRegion | false | null;
  totalRow?: TableStyleRegion | false | null;
  /** The lines. `width` is in EMU. */
  border?: { color: string; width?: number | null; mode: TableBorderMode };
}

/**
 * A style in its normalised form, which is the same for equal looks. Its id is a hash of this record, so the order of
 * the fields must not change.
 */
export interface NormalTableStyle {
  header: TableStyleRegion;
  band: string | null;
  body?: { fill?: string; text?: string };
  firstCol?: TableStyleRegion;
  totalRow?: TableStyleRegion;
  border?: { color: string; width: number; mode: TableBorderMode };
}

export const HAIRLINE_EMU = EMU_PER_PX;

/** Normalises a style from an agent or the editor. Throws for the first invalid value. */
export function normalizeTableStyle(spec: unknown): NormalTableStyle {
  if (!isRecord(spec) || !isRecord(spec.header)) throw new Error("Table style needs header:{fill,text,bold?}.");
  const body = spec.body === undefined ? undefined : normalBody(spec.body);
  const border = spec.border === undefined ? undefined : normalBorder(spec.border);
  return compact({
    header: normalRegion(spec.header, "style.header"),
    band: spec.band === undefined || spec.band === null ? null : normalColor(spec.band, "style.band"),
    body,
    firstCol: spec.firstCol ? normalRegion(spec.firstCol, "style.firstCol") : undefined,
    totalRow: spec.totalRow ? normalRegion(spec.totalRow, "style.totalRow") : undefined,
    border,
  });
}

function normalBody(body: unknown): NormalTableStyle["body"] {
  if (!isRecord(body)) throw new Error("style.body: expected {fill?,text?}.");
  const color = (key: string) => (body[key] === undefined ? undefined : normalColor(body[key], `style.body.${key}`));
  return compact({ fill: color("fill"), text: color("text") });
}

function normalBorder(border: unknown): NormalTableStyle["border"] {
  const given = isRecord(border) ? border : {};
  const color = normalColor(given.color, "style.border.color");
  const width = given.width ?? HAIRLINE_EMU;
  const mode = BORDER_MODES.find((known) => known === given.mode);
  if (!mode || typeof width !== "number" || !Number.isFinite(width) || width <= 0)
    throw new Error("style.border needs a valid mode and positive width.");
  return { color, width, mode };
}

function normalRegion(region: unknown, path: string): TableStyleRegion {
  if (!isRecord(region)) throw new Error(`${path}: expected {fill,text,bold?}.`);
  const { fill, text, bold } = region;
  if (bold !== undefined && typeof bold !== "boolean") throw new Error(`${path}.bold: expected boolean.`);
  return compact({ fill: normalColor(fill, `${path}.fill`), text: normalColor(text, `${path}.text`), bold });
}

function normalColor(color: unknown, path: string): string {
  if (typeof color !== "string" || !/^#[0-9a-f]{6}$/i.test(color)) throw new Error(`${path}: expected #RRGGBB.`);
  return color.toUpperCase();
}
