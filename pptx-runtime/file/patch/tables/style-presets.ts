import { EMU_PER_PT } from "../../../../shared/index.ts";
import type { CompiledTableStyle } from "./compile-style.ts";
import { HAIRLINE_EMU } from "./style-spec.ts";
import { type TableFlag, type TableLook, tableStyleXml, tblPrXml } from "./style-xml.ts";

/** The built-in style without any format. */
const NO_STYLE = "{2D5ABB26-0587-4C30-8999-92F81FD0307C}";

const PLAIN = { fill: "FFFFFF" };
const RULED = { fill: "FFFFFF", insideH: { color: "D9D9D9", width: HAIRLINE_EMU } };

function grid(color: string): CompiledTableStyle {
  return { tblPrXml: tblPrXml(NO_STYLE), border: { color, widthEmu: EMU_PER_PT } };
}

function defined(styleId: string, name: string, flags: TableFlag[], look: TableLook): CompiledTableStyle {
  return { tblPrXml: tblPrXml(styleId, flags), styleId, styleDefXml: tableStyleXml(styleId, name, look) };
}

/** The named looks. The two without `bandRow` also define bands, in case somebody switches them on. */
export const TABLE_STYLE_PRESETS: ReadonlyMap<string, CompiledTableStyle> = new Map(
  Object.entries({
    none: { tblPrXml: tblPrXml(NO_STYLE) },
    lightGrid: grid("#BFBFBF"),
    zebraBlue: defined("{A10FF1CE-0000-4000-9000-000000000001}", "Banded blue", ["firstRow", "bandRow"], {
      whole: PLAIN,
      band: "D6E4F0",
      header: { fill: "4472C4", text: "FFFFFF" },
    }),
    zebraGray: defined("{A10FF1CE-0000-4000-9000-000000000002}", "Banded gray", ["firstRow", "bandRow"], {
      whole: PLAIN,
      band: "EDEDED",
      header: { fill: "595959", text: "FFFFFF" },
    }),
    headerDarkBlue: defined("{A10FF1CE-0000-4000-9000-000000000003}", "Dark blue header", ["firstRow"], {
      whole: RULED,
      band: "E9EDF5",
      header: { fill: "1F3864", text: "FFFFFF" },
    }),
    headerOrange: defined("{A10FF1CE-0000-4000-9000-000000000004}", "Orange header", ["firstRow"], {
      whole: RULED,
      band: "FBE5D6",
      header: { fill: "ED7D31", text: "FFFFFF" },
    }),
    noBorder: defined("{A10FF1CE-0000-4000-9000-000000000005}", "Minimal (no borders)", ["firstRow", "bandRow"], {
      whole: {},
      band: "F2F2F2",
    }),
    fullBorder: grid("#000000"),
  }),
);
