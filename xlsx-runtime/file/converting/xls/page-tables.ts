/** Reads web pages with a table. Many programs export these with the extension of a workbook. */
import { decodeText } from "../../../../shared/index.ts";

const FOR_TEXTS = /(?:mso-number-format|vnd\.ms-excel\.numberformat)\s*:\s*(?:["']|&quot;)?\s*\\?@/i;

/** Marks the cells whose style defines them as text. Otherwise, long account and identity numbers would lose digits. */
function markTexts(page: string): string {
  const looks = [...page.matchAll(/<style\b[^>]*>(.*?)<\/style>/gis)].flatMap(([, text = ""]) => text.split("}"));
  const classes = new Set(
    looks.flatMap((look) => (FOR_TEXTS.test(look) ? [...look.matchAll(/\.([\w-]+)/g)].map(([, name]) => name) : [])),
  );
  return page.replace(/<t[dh]\b[^>]*>/gi, (tag) => {
    const names = /\bclass\s*=\s*["']?([^"'>]*)/i.exec(tag)?.[1]?.split(/\s+/) ?? [];
    const isText = FOR_TEXTS.test(tag) || names.some((name) => classes.has(name));
    return isText ? `${tag.slice(0, 3)} data-t="s"${tag.slice(3)}` : tag;
  });
}

/** The text of a page with tables. Undefined for any other file. */
export function pageWithTables(bytes: Uint8Array): string | undefined {
  if (!/^\W*</.test(Buffer.from(bytes.subarray(0, 256)).toString("latin1"))) return undefined;
  const page = decodeText(bytes)?.text ?? "";
  return /<t[dh]\b/i.test(page) ? markTexts(page) : undefined;
}
