/** Replaces text within the value of a cell, for people and agents alike. */
import { CellValueType, type IDocumentData, replaceInDocumentBody } from "@univerjs/core";
import type { CellScalar } from "../../../shared/workbook/index.ts";
import { gridValue } from "../grid/index.ts";
import { editedNumber } from "./edited-content.ts";

const isNumberAsText = (value: CellScalar) => gridValue(value).t === CellValueType.FORCE_STRING;

/** The line end with which the grid closes each rich text. */
const LAST_LINE_END = /\r\n$/;

export const richTextOf = ({ body }: IDocumentData): string => body?.dataStream.replace(LAST_LINE_END, "") ?? "";

/** A character that no text has. */
const PLACEHOLDER = "\uE000";

/** Replaces these texts in a rich text, whose parts keep their formats. */
export function replaceInParts(parts: IDocumentData, sought: Iterable<string>, replacement: string): IDocumentData {
  const { body, ...document } = structuredClone(parts);
  if (!body) return parts;
  // The grid searches its own replacements again, without end if they contain what is sought. So these come last.
  const longestFirst = [...new Set(sought)].sort((one, other) => other.length - one.length);
  const marked = longestFirst.reduce((left, one) => replaceInDocumentBody(left, one, PLACEHOLDER, true), body);
  return { ...document, body: replaceInDocumentBody(marked, PLACEHOLDER, replacement, true) };
}

export interface FormattedCell {
  readonly format: string | undefined;
  readonly date1904: boolean;
}

/** The text that the cell editor would show. For a date, this isn't its number, which people don't know. */
export function contentText(value: CellScalar, { format = "General", date1904 }: FormattedCell): string {
  if (typeof value === "number") return editedNumber(format, value, date1904);
  return typeof value === "boolean" ? String(value).toUpperCase() : String(value);
}

interface Entering<Content> {
  /** The content for a value that is written as it is. */
  put(value: CellScalar): Content;
  /** The content for a text that is parsed as if typed into a cell with this format. */
  type(text: string, format: string | undefined): Content;
}

/**
 * Replaces text in a value, and parses the result as if it were typed. Numbers stored as text stay texts, such as those
 * with leading zeros. Undefined if nothing is replaced, which is also so if the text only appears in the displayed
 * number, as with separators and month names.
 */
export function replaceInValue<Content>(
  given: CellScalar,
  cell: FormattedCell,
  replaced: (text: string) => string,
  { put, type }: Entering<Content>,
): Content | undefined {
  const before = contentText(given, cell);
  const text = replaced(before);
  if (text === before) return undefined;
  if (text === "") return put(null);
  if (typeof given === "boolean" && /^(true|false)$/i.test(text)) return put(text.toLowerCase() === "true");
  return isNumberAsText(given) && isNumberAsText(text) ? put(text) : type(text, cell.format);
}
