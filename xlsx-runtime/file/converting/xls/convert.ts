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

/** The package isn't bundled, because its file with all code pages is no module. */
const library: typeof Spreadsheets = createRequire(import.meta.url)("@e965/xlsx");

/** Finds the stream with the records of the workbook. Its name has been the same since 1997. */
function recordsOf(bytes: Uint8Array): Uint8Array | undefined {
  if (bytes[0] !== 0xd0) return undefined;
  const content = library.CFB.find(library.CFB.read(bytes, { type: "array" }), "/Workbook")?.content;
  return content && new Uint8Array(content);
}

/** The parser returns the VBA project as a separate file, which is the form for newer workbooks. */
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
 * Converts a workbook in the format of 1997 to a package. It doesn't include embedded objects (except for their
 * pictures), surface charts, the depth of other charts, and pictures in headers.
 */
export async function convertOldWorkbook(bytes: Uint8Array): Promise<Uint8Array> {
  const records = recordsOf(bytes);
  // If a file is invalid in an unexpected way, it is opened without formats.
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
 * The VBA project for the new package. `streamOf` returns its streams. A project that can't be read completely is left
 * out, because other programs would report an error.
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
