/** The looks of a table: a preset or a compiled custom style, and how it is applied. */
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
  /** The id of the style in the edit, if the deck has to define it. */
  readonly styleId?: string;
  readonly styleDefXml?: string;
}

/** The edit that applies a look. It replaces the table's style, and all fills and lines of its own cells. */
export function restylingFor({ tblPrXml, border, ...definition }: CompiledTableStyle): Restyling {
  const lines = border && {
    borderColor: border.color,
    borderWidthEmu: border.widthEmu,
    borderPreset: border.mode ?? "all",
  };
  return { ...definition, edit: { tblPrXml, clearDirectFormatting: true, ...lines } };
}

/** Applies a look. Returns false if the table doesn't accept the edit. */
export function restyleTable(opened: OpenedPptx, slide: SlideModel, tableId: string, restyling: Restyling): boolean {
  const { edit, styleId, styleDefXml } = restyling;
  if (styleId && styleDefXml) ensureTableStylePart(opened, styleId, styleDefXml);
  return editTableStyle(slide, tableId, edit);
}
