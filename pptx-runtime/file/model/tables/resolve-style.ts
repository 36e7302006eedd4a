import type { ThemeModel } from "../../../../ooxml/drawing/portable.ts";
import { BUILTIN, LEGACY_NO_STYLE } from "./builtin-style-ids.ts";
import { builtinStyle } from "./builtin-styles.ts";
import { parseTableStylesXml } from "./custom-styles.ts";
import type { TableStyleModel } from "./table-style.ts";

/** The style for an id: the deck's own, or else the built-in one, which a deck needn't define. */
export function resolveTableStyle(
  styleId: string | undefined,
  tableStylesXml: string | undefined,
  theme: ThemeModel | undefined,
): TableStyleModel | undefined {
  if (!styleId) return undefined;
  const defined = tableStylesXml?.includes(styleId) ? parseTableStylesXml(tableStylesXml, styleId, theme) : undefined;
  if (defined) return defined;
  const builtin = BUILTIN.get(styleId);
  if (builtin) return builtinStyle(builtin, theme);
  return styleId === LEGACY_NO_STYLE ? {} : undefined;
}
