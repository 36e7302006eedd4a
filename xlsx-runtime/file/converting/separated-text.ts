/** Reads the fields of a CSV file, and detects its encoding and its separator. */
import { decodeText } from "../../../shared/index.ts";
import { FORMULA_MAX_COLUMN } from "../../../shared/workbook/index.ts";

const SEPARATORS = [",", "\t", ";"] as const;

/**
 * Finds the separator: the one that is most frequent in the first line with any, outside of quotation marks. A title
 * above the list has none.
 */
function separatorOf(text: string): string {
  const lines = text
    .slice(0, 65_536)
    .replace(/"[^"]*"/g, "")
    .split(/[\r\n]/);
  const line = lines.find((one) => SEPARATORS.some((separator) => one.includes(separator))) ?? "";
  return SEPARATORS.reduce((best, other) => (line.split(other).length > line.split(best).length ? other : best));
}

function* rowsOf(text: string): Generator<string[]> {
  const separator = separatorOf(text);
  const fieldEnd = new RegExp(`${separator}|\\r\\n?|\\n|$`, "g");
  let row: string[] = [];
  for (let at = 0; at < text.length || row.length > 0; ) {
    let quoted = "";
    if (text[at] === '"') {
      let close = text.indexOf('"', at + 1);
      while (close >= 0 && text[close + 1] === '"') close = text.indexOf('"', close + 2);
      if (close >= 0) [quoted, at] = [text.slice(at + 1, close).replaceAll('""', '"'), close + 1];
    }
    fieldEnd.lastIndex = at;
    const end = fieldEnd.exec(text);
    row.push(quoted + text.slice(at, end?.index));
    at = fieldEnd.lastIndex;
    if (end?.[0] === separator && row.length <= FORMULA_MAX_COLUMN + 1) continue;
    yield row;
    row = [];
  }
}

export function separatedRows(bytes: Uint8Array): Generator<string[]> {
  return rowsOf(decodeText(bytes)?.text ?? new TextDecoder().decode(bytes));
}
