/** Buttons, check boxes and lists on a sheet: each has a part of its own, an entry in the sheet's and a box in VML. */
import { escapeXmlText, XML_DECLARATION, xmlTag } from "../../../ooxml/portable.ts";
import type { AnchorMarker, FormControl } from "../model/features.ts";
import { firstShapeId, vmlAnchor } from "./comments.ts";
import { EXTENSION_NS, on, storedText, textTag } from "./markup.ts";

/** The names of each kind of control in its own part and in VML. */
const KINDS = new Map([
  ["button", ["Button", "Button"]],
  ["checkBox", ["CheckBox", "Checkbox"]],
  ["dropDown", ["Drop", "Drop"]],
  ["editBox", ["EditBox", "Edit"]],
  ["groupBox", ["GBox", "GBox"]],
  ["label", ["Label", "Label"]],
  ["listBox", ["List", "List"]],
  ["radio", ["Radio", "Radio"]],
  ["scrollBar", ["Scroll", "Scroll"]],
  ["spinner", ["Spin", "Spin"]],
] as const satisfies (readonly [string, readonly [string, string]])[]) as ReadonlyMap<
  string,
  readonly [objectType: string, vmlType: string]
>;
const CHECKED = new Map([
  ["checked", "Checked"],
  ["unchecked", "Unchecked"],
  ["mixed", "Mixed"],
]);
const SELECTIONS = new Map([
  ["multi", "Multi"],
  ["extend", "Extend"],
]);

export function buildCtrlPropXml(control: FormControl): string {
  if (control._ctrlPropXml) return control._ctrlPropXml;
  const { checked, dropLines, min, max, inc, page, val, selType } = control;
  const properties = xmlTag("formControlPr", {
    xmlns: EXTENSION_NS,
    objectType: KINDS.get(control.type)?.[0] ?? "Button",
    lockText: 1,
    fmlaLink: control.linkedCell || undefined,
    fmlaRange: control.inputRange || undefined,
    checked: checked ? (CHECKED.get(checked) ?? "0") : undefined,
    dropLines,
    min,
    max,
    inc,
    page,
    val,
    selType: selType ? (SELECTIONS.get(selType) ?? "Single") : undefined,
    noThreeD: on(control.noThreeD),
  });
  return XML_DECLARATION + properties;
}

/** A sheet's notes come first, and its controls after them. */
export const shapeIdOf = ({ _shapeId }: FormControl, sheetIndex: number, notes: number, order: number) =>
  _shapeId ?? firstShapeId(sheetIndex) + notes + order;

export function buildFormControlVmlShape(control: FormControl, shapeId: number, order: number): string {
  const { type, text, macro, linkedCell, inputRange, checked, selType, noThreeD } = control;
  const kind = KINDS.get(type)?.[1] ?? "Button";
  const optional = (name: string, value: string | number | undefined) =>
    value === undefined || value === "" ? "" : textTag(`x:${name}`, value);
  const isCentred = kind === "Button";
  const data = [
    "<x:SizeWithCells/>",
    textTag("x:Anchor", vmlAnchor(control.from, control.to)),
    "<x:PrintObject>False</x:PrintObject><x:AutoFill>False</x:AutoFill>",
    optional("FmlaMacro", macro),
    isCentred ? "<x:TextHAlign>Center</x:TextHAlign>" : "",
    text ? "<x:TextVAlign>Center</x:TextVAlign>" : "",
    optional("FmlaLink", linkedCell),
    optional("FmlaRange", inputRange),
    checked && checked !== "unchecked" ? textTag("x:Checked", checked === "mixed" ? 2 : 1) : "",
    optional("Val", control.val),
    optional("Min", control.min),
    optional("Max", control.max),
    optional("Inc", control.inc),
    optional("Page", control.page),
    selType ? textTag("x:SelType", SELECTIONS.get(selType) ?? "Single") : "",
    kind === "Drop" ? "<x:DropStyle>Combo</x:DropStyle>" : "",
    optional("DropLines", control.dropLines),
    noThreeD ? "<x:NoThreeD/>" : "",
  ];
  const label = text
    ? `<v:textbox style="mso-direction-alt:auto" o:singleclick="f"><div style="text-align:${isCentred ? "center" : "left"}">${escapeXmlText(text)}</div></v:textbox>`
    : "";
  return xmlTag(
    "v:shape",
    {
      id: `_x0000_s${shapeId}`,
      type: "#_x0000_t201",
      style: `position:absolute;z-index:${order + 1}`,
      ...(isCentred
        ? { "o:button": "t", fillcolor: "buttonFace [67]", strokecolor: "windowText [64]" }
        : { stroked: "f", filled: "f" }),
      "o:insetmode": "auto",
    },
    label + xmlTag("x:ClientData", { ObjectType: kind }, data.join("")),
  );
}

function markerXml(name: string, { col, colOff = 0, row, rowOff = 0 }: AnchorMarker): string {
  const place = { col, colOff, row, rowOff };
  return xmlTag(
    name,
    {},
    Object.entries(place)
      .map(([part, value]) => textTag(`xdr:${part}`, value))
      .join(""),
  );
}

const ifX14 = (content: string) => xmlTag("mc:AlternateContent", {}, xmlTag("mc:Choice", { Requires: "x14" }, content));

/** The sheet's element. `ids` are the relationships to the controls' own parts. */
export function formControlsXml(
  controls: readonly FormControl[],
  ids: readonly (string | undefined)[],
  { sheetIndex, notes }: { sheetIndex: number; notes: number },
): string {
  if (controls.length === 0 || ids.length === 0) return "";
  const entries = controls.map((control, order) => {
    const id = ids[order];
    if (!id) return "";
    const { text, type, macro, from, to } = control;
    const anchor = xmlTag("anchor", { moveWithCells: 1 }, markerXml("from", from) + markerXml("to", to));
    const fixed = { defaultSize: 0, print: 0, autoFill: 0, autoPict: 0 };
    const attributes = {
      shapeId: shapeIdOf(control, sheetIndex, notes, order),
      "r:id": id,
      name: text ? storedText(text) : `${type} ${order + 1}`,
    };
    return ifX14(xmlTag("control", attributes, xmlTag("controlPr", { ...fixed, macro: macro || undefined }, anchor)));
  });
  return ifX14(xmlTag("controls", {}, entries.join("")));
}
