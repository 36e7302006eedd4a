import { createRequire } from "node:module";
import type * as Spreadsheets from "@e965/xlsx";
import { writeZip } from "../../../../ooxml/index.ts";
import { orElse } from "../../../../shared/index.ts";
import {
  type BookPart,
  decompressOvba,
  readVbaModuleRecords,
  type VbaModule,
  type VbaProject,
  vbaDecoder,
  writeWorkbook,
} from "../../../book/index.ts";
import { readPageCells } from "./page-cells.ts";
import { pageWithTables } from "./page-tables.ts";
import { modelOf } from "./workbook.ts";

/** A build has the package beside it rather than in it: the one with all code pages is no module. */
const library: typeof Spreadsheets = createRequire(import.meta.url)("@e965/xlsx");

/** Finds the stream with the workbook's records. It has this name since 1997. */
function recordsOf(bytes: Uint8Array): Uint8Array | undefined {
  if (bytes[0] !== 0xd0) return undefined;
  const content = library.CFB.find(library.CFB.read(bytes, { type: "array" }), "/Workbook")?.content;
  return content && new Uint8Array(content);
}

/** The parser has put the project's storage into a file of its own, as newer workbooks keep it. */
function macrosOf(project: Uint8Array | undefined): VbaProject | undefined {
  if (!project) return undefined;
  const storage = library.CFB.read(project, { type: "array" });
  return readMacros(new Uint8Array(project), (path) => {
    const content = library.CFB.find(storage, `/${path}`)?.content;
    return content && new Uint8Array(content);
  });
}

/**
 * Reads only values, formulas and sizes. This is for older formats, and for texts and web pages with the extension of a
 * workbook.
 */
function withoutLooks(bytes: Uint8Array): Uint8Array {
  const page = pageWithTables(bytes);
  const book = library.read(page ?? bytes, { type: page ? "string" : "array", cellNF: true, cellStyles: true });
  if (page) for (const sheet of Object.values(book.Sheets)) readPageCells(sheet);
  return library.write(book, { type: "buffer", bookType: "xlsx", bookSST: true });
}

/**
 * A workbook in the format of 1997 as a package. Left out are objects of other programs, of which the picture stays,
 * surface charts and the depth of others, and pictures in headers.
 */
export async function convertOldWorkbook(bytes: Uint8Array): Promise<Uint8Array> {
  const records = recordsOf(bytes);
  // A file that is odd in a way which nobody has foreseen opens without its looks rather than not at all.
  const parts = records && orElse(() => partsOf(bytes, records), undefined);
  if (!parts) return withoutLooks(bytes);
  return writeZip(
    parts.map(({ path, content }) => ({ path, bytes: typeof content === "string" ? Buffer.from(content) : content })),
  );
}

function partsOf(bytes: Uint8Array, records: Uint8Array): BookPart[] | undefined {
  const options = { type: "array", dense: true, cellText: false, cellHTML: false, bookVBA: true } as const;
  const parsed = library.read(bytes, options);
  const model = modelOf(records, parsed, macrosOf(parsed.vbaraw));
  return model.sheets.length > 0 ? writeWorkbook(model) : undefined;
}

/**
 * A workbook's macros, which newer files keep in a part of their own. `streamOf` gives the streams of the project. One
 * that can't be read whole is left out: with it, no program would open the workbook without a complaint.
 */
function readMacros(bytes: Uint8Array, streamOf: (path: string) => Uint8Array | undefined): VbaProject | undefined {
  const packed = streamOf("VBA/dir");
  if (!packed || !streamOf("PROJECT")) return undefined;
  const modules: VbaModule[] = [];
  try {
    const list = decompressOvba(packed);
    const decoder = vbaDecoder(list);
    for (const { name, type, offset } of readVbaModuleRecords(list)) {
      const source = decompressOvba((streamOf(`VBA/${name}`) ?? new Uint8Array()).subarray(offset));
      modules.push({ name, type, code: decoder.decode(source) });
    }
  } catch {
    return undefined;
  }
  return modules.length > 0 ? { bytes, modules } : undefined;
}
