/** The form of the Format Cells dialog, and the commands that apply it. */
import type { StyleSnapshot } from "../../journal/index.ts";
import type { CellGuards } from "../../protection/index.ts";

/** The form's fields. An empty text means that the selection has no such format, or that it stays as it is. */
export interface FormatForm {
  readonly pattern: string;
  readonly family: string;
  readonly size: string;
  readonly bold: string;
  readonly italic: string;
  readonly underline: string;
  readonly strike: string;
  readonly fontColor: string;
  readonly border: string;
  readonly borderColor: string;
  readonly borderStyle: string;
  readonly fill: string;
  readonly noFill: boolean;
  readonly hAlign: string;
  readonly vAlign: string;
  readonly wrapText: string;
  /** As files count: up to 90 upwards, 91 to 180 downwards, 255 for letters on top of each other. */
  readonly rotation: string;
  readonly indent: string;
  readonly locked: string;
  readonly hidden: string;
}

const onOff = (flag: boolean | undefined) => (flag === undefined ? "" : flag ? "on" : "off");

/** The protection is a separate argument, since it isn't a part of the visible format. */
export function formatFormFrom(format: Partial<StyleSnapshot>, guards: CellGuards = {}): FormatForm {
  const { verticalAlignment, indent } = format;
  return {
    pattern: format.numberFormat ?? "",
    family: format.fontFamily ?? "",
    size: format.fontSize?.toString() ?? "",
    bold: onOff(format.bold),
    italic: onOff(format.italic),
    underline: onOff(format.underline),
    strike: onOff(format.strike),
    fontColor: format.fontColor?.toLowerCase() ?? "",
    border: "",
    borderColor: "#000000",
    borderStyle: "thin",
    fill: format.fillColor?.toLowerCase() ?? "",
    noFill: false,
    hAlign: format.horizontalAlignment ?? "",
    vAlign: verticalAlignment === "center" ? "middle" : (verticalAlignment ?? ""),
    wrapText: onOff(format.wrap),
    rotation: format.textRotation?.toString() ?? "",
    indent: indent ? indent.toString() : "",
    locked: onOff(guards.locked),
    hidden: onOff(guards.hidden),
  };
}

/** Command texts for the fields that changed, in the order in which they apply. */
export function formatCellsTokens(before: FormatForm, after: FormatForm): string[] {
  type TextField = Exclude<keyof FormatForm, "noFill">;
  const counts = (field: TextField) => after[field] !== "" && after[field] !== before[field];
  const token = (field: TextField, command: string) => (counts(field) ? [`${command}:${after[field]}`] : []);
  const flag = (field: "locked" | "hidden") => (counts(field) ? `${field}-${after[field]}` : "");
  const fill = after.noFill ? (before.fill ? ["fill:none"] : []) : token("fill", "fill");
  return [
    ...token("pattern", "format"),
    ...token("family", "font-family"),
    ...token("size", "font-size"),
    ...(["bold", "italic", "underline", "strike"] as const).flatMap((field) => token(field, field)),
    ...token("fontColor", "font-color"),
    ...(after.border ? [`border:${after.border}:${after.borderColor}:${after.borderStyle}`] : []),
    ...fill,
    ...token("hAlign", "align"),
    ...token("vAlign", "valign"),
    ...token("wrapText", "wrap"),
    ...token("rotation", "rotate"),
    ...token("indent", "indent"),
    ...(counts("locked") || counts("hidden") ? [`cellprot:${flag("locked")}:${flag("hidden")}`] : []),
  ];
}
