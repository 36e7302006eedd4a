/** The queries by which a workbook fetched its data. A file keeps them apart from its cells, in a stream of their own. */
import { readZipSync } from "../../ooxml/index.ts";
import { orElse } from "../../shared/index.ts";
import type { PowerQuery } from "../../shared/workbook/index.ts";
import type { WorkbookPackage } from "./package/index.ts";

/** A name needs no quotes while it has only letters and digits, of any script. */
const NAME = String.raw`(?:#"((?:[^"]|"")*)"|([\p{L}\p{M}\p{N}\p{Pc}.]+))`;
const DECLARATION = new RegExp(String.raw`\bshared\s+${NAME}\s*=`, "u");
/** Sections end each member with a semicolon, records with a comma. Neither counts within a text. */
const MEMBER = new RegExp(
  String.raw`\bshared\s+${NAME}\s*=\s*((?:"(?:[^"]|"")*"|[^"])*?)\s*(?=[,;]\s*(?:\[[^\]]*\]\s*)?shared\s|[,;\]]?\s*$)`,
  "gu",
);

const membersOf = (text: string): PowerQuery[] =>
  [...text.matchAll(MEMBER)].map(([, quoted, plain = "", formula = ""]) => ({
    name: quoted?.replaceAll('""', '"') ?? plain,
    formula,
  }));

/** The parts of the stream that comes before them tell how long they are. What isn't laid out so has no formulas. */
export function extractPowerQueryFormulas(mashup: Uint8Array): PowerQuery[] {
  if (mashup.length < 12) return [];
  const view = new DataView(mashup.buffer, mashup.byteOffset, mashup.length);
  const length = view.getUint32(4, true);
  const packed = mashup.subarray(8, 8 + length);
  if (view.getUint32(0, true) !== 0 || length < 4 || packed.length < length) return [];
  if (packed[0] !== 0x50 || packed[1] !== 0x4b) return [];
  const queries: PowerQuery[] = [];
  for (const [path, content] of readZipSync(packed)) {
    const [, section] = /^Formulas\/(?:([^/]+)\/)?.*\.m$/i.exec(path) ?? [undefined, null];
    const text = section === null ? "" : new TextDecoder().decode(content).trim();
    if (text === "") continue;
    if (DECLARATION.test(text)) {
      queries.push(...membersOf(text));
      if (queries.length === 0) queries.push({ name: section ?? "Section1", formula: text });
    } else if (section) queries.push({ name: section, formula: text });
  }
  return queries;
}

export function readPowerQueries({ parts }: WorkbookPackage): PowerQuery[] | undefined {
  const found = [...parts.entries.keys()].flatMap((path) => {
    if (!/^customXml\/item\d+\.xml$/i.test(path)) return [];
    const root = orElse(() => parts.root(path), undefined);
    return root?.name === "DataMashup"
      ? orElse(() => extractPowerQueryFormulas(Buffer.from(root.text, "base64")), [])
      : [];
  });
  return found.length > 0 ? found : undefined;
}
