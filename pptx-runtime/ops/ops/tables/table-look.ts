/** A table's look: a preset or a compiled custom style, and how it gets onto a table. */
import {
  type CompiledTableStyle,
  editTableStyle,
  ensureTableStylePart,
  type OpenedPptx,
  type SlideModel,
  TABLE_STYLE_PRESETS,
  type TableStyleEdit,
} from "../../../file/index.ts";

export const PRESET_NAMES = [...TABLE_STYLE_PRESETS.keys()].join("/");

export interface Restyling {
  readonly edit: TableStyleEdit;
  /** The style that the edit refers to, when the deck has to define it. */
  readonly styleId?: string;
  readonly styleDefXml?: string;
}

/** A look replaces the table's style and all fills and lines that its cells have of their own. */
export function restylingFor({ tblPrXml, border, ...definition }: CompiledTableStyle): Restyling {
  const lines = border && {
    borderColor: border.color,
    borderWidthEmu: border.widthEmu,
    borderPreset: border.mode ?? "all",
  };
  return { ...definition, edit: { tblPrXml, clearDirectFormatting: true, ...lines } };
}

/** False when the table refuses the edit. */
export function restyleTable(opened: OpenedPptx, slide: SlideModel, tableId: string, restyling: Restyling): boolean {
  const { edit, styleId, styleDefXml } = restyling;
  if (styleId && styleDefXml) ensureTableStylePart(opened, styleId, styleDefXml);
  return editTableStyle(slide, tableId, edit);
}
