type NumberFormatCategory =
  | "General"
  | "Number"
  | "Currency"
  | "Accounting"
  | "Date"
  | "Time"
  | "Percentage"
  | "Fraction"
  | "Scientific"
  | "Text"
  | "Custom";

const QUOTED = /"[^"]*"?/g;
const BRACKETED = /\[[^\]]*\]/g;

export function numberFormatCategory(pattern: string): NumberFormatCategory {
  if (pattern === "" || pattern === "General") return "General";
  const quoted = pattern.match(QUOTED)?.join("") ?? "";
  const body = pattern.replace(QUOTED, "").replace(BRACKETED, "");
  if (body.includes("%")) return "Percentage";
  if (/[$¥€£]/.test(body + quoted) || /\[\$[^-\]]/.test(pattern))
    return body.includes("_(") && body.includes("*") ? "Accounting" : "Currency";
  if (/E[+-]/i.test(body)) return "Scientific";
  if (/\?\/[?\d]/.test(body)) return "Fraction";
  if (/[hs]/i.test(body) && !/[yd]/i.test(body)) return "Time";
  if (/[ymdhs]/i.test(body)) return "Date";
  if (body.includes("@")) return "Text";
  return /[0#?]/.test(body) ? "Number" : "Custom";
}
