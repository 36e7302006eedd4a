import { createHash } from "node:crypto";
import { compact } from "../../../../shared/index.ts";
import { HAIRLINE_EMU, type NormalTableStyle, normalizeTableStyle, type TableStyleSpec } from "./style-spec.ts";
import { type TableFlag, tableStyleXml, tblPrXml } from "./style-xml.ts";

/** The complete definition of a table's look. */
export interface CompiledTableStyle {
  readonly tblPrXml: string;
  /** The style's id and its definition for the deck's table-style part. Both are undefined for a built-in style. */
  readonly styleId?: string;
  readonly styleDefXml?: string;
  /** The lines of the cells themselves. Without a `mode`, they are on all edges. */
  readonly border?: { readonly color: string; readonly widthEmu: number; readonly mode?: "all" | "outer" | "none" };
}

/** The default look of new tables. */
export const NEUTRAL_TABLE_STYLE: TableStyleSpec = {
  header: { fill: "#F2F2F2", text: "#262626", bold: true },
  body: { fill: "#FFFFFF", text: "#262626" },
  border: { color: "#D9D9D9", width: HAIRLINE_EMU, mode: "horizontal" },
};

/** Validates and compiles a `TableStyleSpec`, which can come from an agent. Throws if it is invalid. */
export function compileTableStyle(spec: unknown): CompiledTableStyle {
  const style = normalizeTableStyle(spec);
  const { header, band, body, firstCol, totalRow, border } = style;
  const styleId = styleIdOf(style);
  const styleDefXml = tableStyleXml(styleId, "Quorvel custom", {
    whole: {
      fill: body?.fill ?? "#FFFFFF",
      text: body?.text ?? "#262626",
      insideH: border?.mode === "horizontal" ? border : undefined,
    },
    band: band ?? undefined,
    firstCol,
    lastRow: totalRow,
    header,
  });
  const cellLines =
    border && border.mode !== "horizontal"
      ? { color: border.color, widthEmu: border.width, mode: border.mode }
      : undefined;
  return compact({ tblPrXml: tblPrXml(styleId, flagsOf(style)), styleId, styleDefXml, border: cellLines });
}

/** A GUID that is computed from the look, so that a deck stores each look only once. */
function styleIdOf(style: NormalTableStyle): string {
  const digest = createHash("sha256").update(JSON.stringify(style)).digest("hex").toUpperCase();
  return digest.replace(/^(.{8})(.{4})(.{4})(.{4})(.{12}).*/, "{$1-$2-$3-$4-$5}");
}

function flagsOf({ band, firstCol, totalRow }: NormalTableStyle): TableFlag[] {
  const flags: TableFlag[] = ["firstRow"];
  if (band) flags.push("bandRow");
  if (firstCol) flags.push("firstCol");
  if (totalRow) flags.push("lastRow");
  return flags;
}
