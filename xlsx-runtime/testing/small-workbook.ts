import {
  RELATIONSHIP_NS,
  relationshipsXml,
  relationshipType,
  relsPathFor,
  SPREADSHEET_NS,
  writeZipSync,
  XML_DECLARATION,
  xmlTag,
} from "../../ooxml/index.ts";

export interface SmallPart {
  /** The kind of the relationship to this part, such as "styles", "table" or "drawing". */
  readonly kind: string;
  readonly path: string;
  readonly content: string | Uint8Array;
  /** The parts that this one refers to. Their relationships have the ids "rId1", "rId2" and so on. */
  readonly parts?: readonly SmallPart[];
}

export interface SmallSheet {
  readonly name?: string;
  /** "worksheet" by default. Chart sheets have no rows. */
  readonly kind?: "chartsheet";
  readonly state?: "hidden";
  /** The XML within `sheetData`, before it and after it. */
  readonly rows?: string;
  readonly before?: string;
  readonly after?: string;
  readonly parts?: readonly SmallPart[];
}

const CONTENT_TYPES: Readonly<Record<string, string>> = {
  officeDocument: "spreadsheetml.sheet.main",
  theme: "theme",
  drawing: "drawing",
  chart: "drawingml.chart",
};

/** Creates a part whose root element is in the namespace for spreadsheets. */
export function mainXml(name: string, content: string, attributes = ""): string {
  return `${XML_DECLARATION}<${name} xmlns="${SPREADSHEET_NS}" xmlns:r="${RELATIONSHIP_NS}" ${attributes}>${content}</${name}>`;
}

/** The properties for a sheet with a single table. `before` and `after` are the XML around the table's columns. */
export function onlyTable(
  name: string,
  ref: string,
  columns: readonly string[],
  { before = "", after = "", attributes = "" } = {},
): Required<Pick<SmallSheet, "after" | "parts">> {
  const names = columns.map((column, at) => xmlTag("tableColumn", { id: at + 1, name: column }));
  const content = mainXml(
    "table",
    `${before}<tableColumns count="${columns.length}">${names.join("")}</tableColumns>${after}`,
    `id="1" name="${name}" displayName="${name}" ref="${ref}" ${attributes}`,
  );
  return {
    after: '<tableParts count="1"><tablePart r:id="rId1"/></tableParts>',
    parts: [{ kind: "table", path: "xl/tables/table1.xml", content }],
  };
}

/**
 * Creates a workbook whose sheets have the ids "sheet-1", "sheet-2" and so on. `before` and `after` are the XML around
 * the list of sheets.
 */
export function smallWorkbook(
  sheets: readonly SmallSheet[],
  book: Pick<SmallSheet, "before" | "after" | "parts"> = {},
): Uint8Array {
  const sheetParts = sheets.map(({ kind = "worksheet", rows = "", before = "", after = "", parts }, at) => ({
    kind,
    path: `xl/worksheets/sheet${at + 1}.xml`,
    content: mainXml(kind, `${before}${kind === "worksheet" ? `<sheetData>${rows}</sheetData>` : ""}${after}`),
    parts,
  }));
  const list = sheets.map(({ name, state }, at) =>
    xmlTag("sheet", { name: name ?? `Sheet${at + 1}`, sheetId: at + 1, state, "r:id": `rId${at + 1}` }),
  );
  const content = mainXml("workbook", `${book.before ?? ""}<sheets>${list.join("")}</sheets>${book.after ?? ""}`);
  const files = new Map<string, string | Uint8Array>();
  let types = xmlTag("Default", {
    Extension: "rels",
    ContentType: "application/vnd.openxmlformats-package.relationships+xml",
  });
  const link = (from: string, parts: readonly SmallPart[]) => {
    files.set(
      relsPathFor(from),
      relationshipsXml(parts.map(({ kind, path }) => ({ type: relationshipType(kind), target: `/${path}` }))),
    );
    for (const part of parts) {
      const type = `application/vnd.openxmlformats-officedocument.${CONTENT_TYPES[part.kind] ?? `spreadsheetml.${part.kind}`}+xml`;
      types += xmlTag("Override", {
        PartName: `/${part.path}`,
        ContentType: part.kind === "image" ? "image/png" : type,
      });
      files.set(part.path, part.content);
      if (part.parts) link(part.path, part.parts);
    }
  };
  link("", [
    { kind: "officeDocument", path: "xl/workbook.xml", content, parts: [...sheetParts, ...(book.parts ?? [])] },
  ]);
  files.set(
    "[Content_Types].xml",
    `<Types xmlns="http://schemas.openxmlformats.org/package/2006/content-types">${types}</Types>`,
  );
  return writeZipSync([...files].map(([path, bytes]) => ({ path, bytes: Buffer.from(bytes) })));
}
