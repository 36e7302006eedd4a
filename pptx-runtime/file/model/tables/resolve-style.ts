import type { ThemeModel } from "../records/theme.ts";
import { BUILTIN, LEGACY_NO_STYLE } from "./builtin-style-ids.ts";
import { builtinStyle } from "./builtin-styles.ts";
import { parseTableStylesXml } from "./custom-styles.ts";
import type { TableStyleModel } from "./table-style.ts";

/** A definition other than this engine's presets and custom looks. */
const FOREIGN_STYLE = /<a:tblStyle(?=[\s>])(?![^>]*(?:styleId="\{A10FF1CE-|styleName="Quorvel custom"))/;

/**
 * The style that a table's id names. In a deck that came with styles of its own the built-in ones don't count.
 * Those that an edit adds leave them in force, or styling one table would strip the others.
 */
export function resolveTableStyle(
  styleId: string | undefined,
  tableStylesXml: string | undefined,
  theme: ThemeModel | undefined,
): TableStyleModel | undefined {
  if (!styleId) return undefined;
  const defined = tableStylesXml?.includes(styleId) ? parseTableStylesXml(tableStylesXml, styleId, theme) : undefined;
  if (defined || FOREIGN_STYLE.test(tableStylesXml ?? "")) return defined;
  const builtin = BUILTIN.get(styleId);
  if (builtin) return builtinStyle(builtin, theme);
  return styleId === LEGACY_NO_STYLE ? {} : undefined;
}
