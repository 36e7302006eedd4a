/** The header of a skill's document: lines with one field each, between two lines of dashes. */
const HEADER = /^\uFEFF?\s*---[ \t]*\r?\n(.*?)(?<=\n)---[ \t]*(?:\r?\n|$)/s;

export function splitFrontMatter(document: string): { readonly header: string; readonly body: string } {
  const [whole = "", header = ""] = HEADER.exec(document) ?? [];
  return { header, body: document.slice(whole.length).trim() };
}

/** The value of a field, or an empty text. If it begins with ">" or "|", the indented lines below belong to it. */
export function readFrontMatterField(header: string, key: string): string {
  const lines = header.split("\n");
  const at = lines.findIndex((line) => line.startsWith(`${key}:`));
  const value = lines[at]?.slice(key.length + 1).trim() ?? "";
  if (!/^[>|]/.test(value)) return unquoted(value);
  const rest = lines.slice(at + 1);
  const end = rest.findIndex((line) => /^[^ \t]/.test(line) && line.trim() !== "");
  const block = rest.slice(0, end < 0 ? undefined : end).map((line) => line.trim());
  return block
    .filter(Boolean)
    .join(value.startsWith("|") ? "\n" : " ")
    .trim();
}

function unquoted(value: string): string {
  const [, quote, text = ""] = /^(["'])(.*)\1$/.exec(value) ?? [];
  if (!quote) return value;
  return quote === "'" ? text.replaceAll("''", "'") : text.replace(/\\(["\\])/g, "$1");
}
