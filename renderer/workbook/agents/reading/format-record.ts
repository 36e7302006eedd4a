/** The format of a cell for agents. Default properties are left out. */
export interface FormatRecord {
  readonly bold?: true;
  readonly italic?: true;
  readonly underline?: true;
  readonly strikethrough?: true;
  readonly fontFamily?: string;
  readonly fontSize?: number;
  readonly fontColor?: string;
  readonly fillColor?: string;
  readonly numberFormat?: string;
  readonly horizontalAlign?: "left" | "center" | "right";
  readonly verticalAlign?: "top" | "center" | "bottom";
  readonly wrapText?: true;
  readonly border?: { readonly type: string; readonly color?: string };
}

export function describeFormat(format: FormatRecord): string {
  const { border } = format;
  const items = [
    format.bold && "bold",
    format.italic && "italic",
    format.underline && "underline",
    format.strikethrough && "strikethrough",
    format.fontFamily && `font ${format.fontFamily}`,
    format.fontSize && `size ${format.fontSize}`,
    format.fontColor && `font color ${format.fontColor}`,
    format.fillColor && `fill ${format.fillColor}`,
    format.numberFormat && `number format ${format.numberFormat}`,
    format.horizontalAlign && `align ${format.horizontalAlign}`,
    format.verticalAlign && `valign ${format.verticalAlign}`,
    format.wrapText && "wrap",
    border && `border ${border.type}${border.color ? ` ${border.color}` : ""}`,
  ];
  return items.filter((item) => item).join(", ") || "(none)";
}
