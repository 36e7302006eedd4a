/** Writes the XML of a changed cell. */
import { escapeXmlText, getAttr, intOr, patchAttrs, xmlTag } from "../../../../ooxml/index.ts";
import type { CellScalar } from "../../../../shared/workbook/index.ts";
import { LOST_INPUT, type WhatIfTable } from "../../../formulas/index.ts";
import type { Draft } from "../draft/draft.ts";
import { storedText, textTag } from "../draft/markup.ts";
import { withPrefix } from "../draft/node.ts";
import type { CellChange, CellContent } from "./row-changes.ts";

const ERROR = /^#(NULL!|DIV\/0!|VALUE!|REF!|NAME\?|NUM!|N\/A|GETTING_DATA|SPILL!|CALC!)$/;

const METADATA = /\s[cv]m\s*=/;

const styleOf = (tag: string) => intOr(getAttr(tag, "s"), 0);

export interface CellMarkup {
  readonly tag: string;
  readonly formula: string;
  /** Reads the XML after the formula. New content replaces it, mostly without reading it. */
  readRest(): string;
}

/** The stored form of a value. Texts of formulas are stored in the cell, and constant ones in the shared table. */
function storedValue(value: CellScalar, sharedIndex?: (text: string) => number): { t: string | null; xml: string } {
  if (value === null) return { t: null, xml: "" };
  if (typeof value !== "string") return { t: typeof value === "boolean" ? "b" : null, xml: `<v>${Number(value)}</v>` };
  if (ERROR.test(value)) return { t: "e", xml: `<v>${value}</v>` };
  return sharedIndex
    ? { t: "s", xml: `<v>${sharedIndex(value)}</v>` }
    : { t: "str", xml: textTag("v", storedText(value)) };
}

export const storedConstant = (draft: Draft, { value, rich }: CellContent) =>
  storedValue(value, (text) => draft.strings.indexOf(text, rich));

/** The index of a cell's format after some changes, of which null resets the format. */
export function styleAfter({ styles }: Draft, style: number, edits: CellChange["styles"] = []): number {
  const [taken, given] = edits;
  if (taken === null && given && edits.length === 2) return styles.replaced(style, given);
  return edits.reduce<number>((index, edit) => (edit ? styles.edited(index, edit) : styles.reset(index)), style);
}

function whatIfXml({ ref, rowInput, columnInput }: WhatIfTable): string {
  const inputs = rowInput && columnInput ? [rowInput, columnInput] : [rowInput ?? columnInput];
  const [del1, del2] = inputs.map((input) => (input === LOST_INPUT ? 1 : undefined));
  const [r1, r2] = inputs.map((input) => (input === LOST_INPUT ? "A1" : input));
  return xmlTag("f", { t: "dataTable", ref, dt2D: r2 && 1, dtr: Number(rowInput !== undefined), del1, del2, r1, r2 });
}

/**
 * The XML of a changed cell, which is empty if nothing is left to store. `inherited` is the format of its row or
 * column.
 */
export function changedCellXml(
  draft: Draft,
  prefix: string,
  cell: CellMarkup,
  inherited: number,
  content: CellContent | undefined,
  { result, array, whatIf, styles }: CellChange = {},
): string {
  let { tag, formula } = cell;
  let rest: string;
  if (styles) {
    const base = styleOf(tag);
    const style = styleAfter(draft, base, styles);
    if (style !== base) tag = patchAttrs(tag, { s: style || null });
  }
  if (content || result !== undefined) {
    if (content) {
      draft.chainIsStale ||= Boolean(formula || content.formula);
      const kind = array ? { t: "array", ref: array.ref } : {};
      const markup = whatIf ? whatIfXml(whatIf) : xmlTag("f", kind, escapeXmlText(content.formula ?? ""));
      formula = content.formula ? withPrefix(markup, prefix) : "";
    }
    const { t, xml } =
      content && !formula
        ? storedConstant(draft, content)
        : storedValue(result === undefined ? (content?.value ?? null) : result);
    tag = patchAttrs(tag, { t });
    // The metadata of dynamic arrays and rich values belongs to the former content.
    if (content && (array || METADATA.test(tag))) tag = patchAttrs(tag, { cm: array?.metadata ?? null, vm: null });
    rest = withPrefix(xml, prefix);
  } else rest = cell.readRest();
  const opening = tag.replace(/\s*\/?>$/, "");
  if (formula || rest) return `${opening}>${formula}${rest}</${prefix}c>`;
  return styleOf(tag) || inherited ? `${opening}/>` : "";
}
