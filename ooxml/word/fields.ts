/** Evaluates fields: texts that a word processor generates, such as page numbers, dates and form fields. */
import type { XmlElement } from "../xml/index.ts";
import { isOn } from "./look.ts";
import { formatNumber } from "./number-formats.ts";

export interface Field {
  code: string;
  /** The current part of the field. "replaced" means that its stored result is skipped. */
  state: "code" | "result" | "replaced";
  /** The definition of a form field. */
  readonly form?: XmlElement | undefined;
  /** Whether the field keeps its stored result. */
  readonly isLocked?: boolean | undefined;
}

/**
 * Processes the beginning, separator or end of a field (`w:fldChar`), and adds the text that replaces it, if there is
 * one.
 */
export function passFieldMark(
  fields: Field[],
  mark: XmlElement,
  isOnEveryPage: boolean,
  write: (text: string) => void,
): void {
  const type = mark.attr("w:fldCharType");
  if (type === "begin") {
    fields.push({ code: "", state: "code", form: mark.child("w:ffData"), isLocked: mark.flag("w:fldLock") });
    return;
  }
  const field = type === "end" ? fields.pop() : fields.at(-1);
  if (field?.state !== "code") return;
  const text = fieldText(field, isOnEveryPage);
  field.state = "result";
  if (text === undefined) return;
  write(text);
  field.state = "replaced";
}

/**
 * Ends fields at the end of a paragraph, except for conditions, which can contain whole paragraphs. Otherwise a damaged
 * field without an end would hide the text below it.
 */
export function endAtParagraph(fields: readonly Field[]): void {
  for (const field of fields) {
    if (field.state !== "result" && !/^\s*(?:IF|COMPARE)\b/i.test(field.code)) field.state = "result";
  }
}

/**
 * The text of a field. Undefined if its stored result is used. In a header, fields such as page numbers have a
 * different value on each page.
 */
export function fieldText({ code, form, isLocked }: Field, isOnEveryPage: boolean): string | undefined {
  const [, name = "", rest = ""] = /^\s*(\S+)\s*(.*)$/s.exec(code) ?? [];
  switch (name.toUpperCase()) {
    case "PAGE":
      return isOnEveryPage ? "[page number]" : undefined;
    case "NUMPAGES":
    case "SECTIONPAGES":
      return isOnEveryPage ? "[number of pages]" : undefined;
    case "DATE":
    case "TIME":
      return isLocked ? undefined : dateText(/\\@\s*"([^"]*)"/.exec(rest)?.[1], new Date());
    case "FORMCHECKBOX": {
      const box = form?.child("w:checkBox");
      return isOn(box?.child("w:checked") ?? box?.child("w:default")) ? "☑" : "☐";
    }
    case "FORMDROPDOWN": {
      const list = form?.child("w:ddList");
      const chosen = (list?.child("w:result") ?? list?.child("w:default"))?.int("w:val") ?? 0;
      return list?.all("w:listEntry")[chosen]?.attr("w:val");
    }
    case "MACROBUTTON":
    case "GOTOBUTTON":
      return rest.replace(/^\S+\s*/, "");
    case "AUTONUM":
    case "AUTONUMLGL":
    case "AUTONUMOUT":
    case "LISTNUM":
      return "[automatic number]";
    case "EQ":
      return composedText(rest);
    default:
      return undefined;
  }
}

const DATE_PARTS: Readonly<Record<string, (date: Date) => number>> = {
  y: (date) => date.getFullYear(),
  M: (date) => date.getMonth() + 1,
  d: (date) => date.getDate(),
  H: (date) => date.getHours(),
  m: (date) => date.getMinutes(),
  s: (date) => date.getSeconds(),
};

/**
 * The current date, which such a field always shows. Undefined for patterns with names of days and months, for which
 * the stored result is used.
 */
function dateText(pattern: string | undefined, now: Date): string | undefined {
  if (!pattern || /[a-zA-Z]/.test(pattern.replace(/'[^']*'|yyyy|yy|MM?|dd?|HH?|mm?|ss?/g, ""))) return undefined;
  return pattern.replace(/'([^']*)'|([yMdHms])\2*/g, (part, quoted?: string, letter = "") => {
    const value = DATE_PARTS[letter]?.(now);
    return value === undefined
      ? (quoted ?? part)
      : String(value)
          .padStart(part.length, "0")
          .slice(letter === "y" ? -part.length : 0);
  });
}

/** Converts overlaid characters to a checked box or a number in a circle. */
function overlaid(parts: readonly string[]): string {
  const frame = parts.find((part) => /^[○◯□△◇]$/.test(part));
  const sign = parts.filter((part) => part !== frame).join("");
  if (frame === "□") return { "√": "☑", "✓": "☑", "×": "☒", "": "☐" }[sign] ?? sign;
  return frame ? formatNumber(Number(sign) || 0, "decimalEnclosedCircle").replace(/^0$/, sign) : sign;
}

/**
 * Converts composed characters: fractions, roots, superscripts and overlaid characters, as in `EQ \f(1,2)` and
 * `\o\ac(○,印)`.
 */
function composedText(code: string): string {
  const innermost = /((?:\\[a-z]+[\d.]*\s*)+)\(([^()]*)\)/gi;
  let text = code.trim();
  for (let before = ""; before !== text; ) {
    before = text;
    text = text.replace(innermost, (_, switches: string, given: string) => {
      const parts = given.split(/[,;，；]/).map((part) => part.trim());
      if (/\\f/i.test(switches)) return parts.join("/");
      if (/\\r/i.test(switches)) return `√${parts.at(-1)}`;
      if (/\\s/i.test(switches)) return /\\up/i.test(switches) ? `^${parts.join("")}` : `_${parts.join("")}`;
      return /\\o/i.test(switches) ? overlaid(parts) : parts.join(", ");
    });
  }
  return text.replace(/\\[a-z*]+\S*/gi, "").trim();
}
