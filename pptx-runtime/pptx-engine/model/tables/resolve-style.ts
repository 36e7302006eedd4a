import type { ThemeModel } from "../records/theme.ts";
import { BUILTIN, LEGACY_NO_STYLE } from "./builtin-style-ids.ts";
import { builtinStyle } from "./builtin-styles.ts";
import { parseTableStylesXml } from "./custom-styles.ts";
import type { TableStyleModel } from "./table-style.ts";

/** The style that a table's id names. Once a deck defines any style of its own, the built-in ones no longer count. */
export function resolveTableStyle(
  styleId: string | undefined,
  tableStylesXml: string | undefined,
  theme: ThemeModel | undefined,
): TableStyleModel | undefined {
  if (!styleId) return undefined;
  if (tableStylesXml && /<a:tblStyle[\s>]/.test(tableStylesXml)) {
    return tableStylesXml.includes(styleId) ? parseTableStylesXml(tableStylesXml, styleId, theme) : undefined;
  }
  const builtin = BUILTIN.get(styleId);
  if (builtin) return builtinStyle(builtin, theme);
  return styleId === LEGACY_NO_STYLE ? {} : undefined;
}
