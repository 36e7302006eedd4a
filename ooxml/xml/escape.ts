/** Escapes and unescapes text for XML. */
import { XmlError } from "./errors.ts";

const ENTITIES: Readonly<Record<string, string>> = { lt: "<", gt: ">", amp: "&", quot: '"', apos: "'" };
const REFERENCE = /&(?:(lt|gt|amp|quot|apos)|#x([0-9a-fA-F]+)|#([0-9]+));/g;

/**
 * Decodes the predefined entities and numeric references, each exactly once; anything else stays as written. A
 * reference that names no character is an error, or `lenient`ly left standing.
 */
export function decodeCharRefs(text: string, { lenient = false } = {}): string {
  if (!text.includes("&")) return text;
  return text.replace(REFERENCE, (reference, entity?: string, hex?: string, decimal?: string) => {
    if (entity) return ENTITIES[entity] ?? reference;
    const codePoint = hex ? Number.parseInt(hex, 16) : Number(decimal);
    if (codePoint <= 0x10ffff) return String.fromCodePoint(codePoint);
    if (lenient) return reference;
    throw new XmlError(`xml: character reference ${reference} names no character`);
  });
}

/** What XML 1.0 can't hold, not even as a reference: most controls, unpaired surrogates, U+FFFE and U+FFFF. */
const UNWRITABLE = /[^\t\n\r\u0020-\uD7FF\uE000-\uFFFD\u{10000}-\u{10FFFF}]/gu;

/** Most texts need no change, and a sheet has millions. */
const SAFE = /^[\t\n\r -%'-;=?-\ud7ff\ue000-\ufffd]*$/;

/** Text as character data. Characters that would make the part unreadable are left out. */
export function escapeXmlText(text: string): string {
  if (SAFE.test(text)) return text;
  return text.replace(UNWRITABLE, "").replaceAll("&", "&amp;").replaceAll("<", "&lt;").replaceAll(">", "&gt;");
}

/** Text as the value of a double-quoted attribute, where XML reads a bare tab or line break as a space. */
export function escapeXmlAttr(text: string): string {
  return escapeXmlText(text)
    .replaceAll('"', "&quot;")
    .replace(/[\t\n\r]/g, (space) => `&#${space.charCodeAt(0)};`);
}
