import type { XmlElement } from "../../../ooxml/index.ts";
import { WorkbookError } from "./errors.ts";
import { type WorkbookArchive, WorkbookParts } from "./parts.ts";
import { indexSharedStrings, type SharedStrings } from "./shared-strings.ts";
import { indexSheet, type SheetXml } from "./sheet-xml.ts";

export interface PackageSheet {
  /** The id in records, which consists of "sheet-" and the file's own `sheetId`, so it doesn't change with a save. */
  readonly id: string;
  readonly name: string;
  readonly hidden: boolean;
  /** "worksheet", "chartsheet", "dialogsheet" or "xlMacrosheet". */
  readonly kind: string;
  readonly path: string;
  readonly relationshipId: string;
  readonly xml: SheetXml;
}

/** An opened file. Reading and saving both stand on it, and neither changes it. */
export interface WorkbookPackage {
  readonly parts: WorkbookParts;
  readonly workbookPath: string;
  /** The workbook part's root, with elements named without their prefix. */
  readonly workbook: XmlElement;
  /** The sheets in the order of the workbook, one for each `sheet` element. */
  readonly sheets: readonly PackageSheet[];
  readonly strings: SharedStrings;
}

export async function openPackage(archive: WorkbookArchive): Promise<WorkbookPackage> {
  const parts = new WorkbookParts(archive);
  const workbookPath = parts.linked("", "officeDocument")[0] ?? "xl/workbook.xml";
  const workbook = workbookPath.endsWith(".xml") ? parts.root(workbookPath) : undefined;
  const listed = workbook?.name === "workbook" ? (workbook.child("sheets")?.all("sheet") ?? []) : [];
  if (!workbook || listed.length === 0) throw new WorkbookError("XLSX_NOT_A_WORKBOOK", "The file holds no sheets.");
  const taken = new Set<string>();
  const openSheet = async (sheet: XmlElement, position: number): Promise<PackageSheet> => {
    const name = sheet.attr("name") || `Sheet${position + 1}`;
    const stated = `sheet-${sheet.attr("sheetId") ?? position + 1}`;
    const id = taken.has(stated) ? `${stated}-${position}` : stated;
    const link = parts.linkOf(workbookPath, sheet);
    // A part that is listed repeatedly would be decompressed each time.
    if (link && taken.has(link.target)) throw new WorkbookError("XLSX_DAMAGED", `Two sheets share ${link.target}.`);
    taken.add(id).add(link?.target ?? id);
    const bytes = await parts.xmlBytes(link?.target);
    if (!link || !bytes) throw new WorkbookError("XLSX_DAMAGED", `The sheet "${name}" is missing from the file.`);
    const hidden = (sheet.attr("state") ?? "visible") !== "visible";
    return {
      id,
      name,
      hidden,
      kind: link.kind,
      path: link.target,
      relationshipId: link.id,
      xml: indexSheet(link.target, bytes),
    };
  };
  const [strings, sheets] = await Promise.all([
    parts
      .xmlBytes(parts.linked(workbookPath, "sharedStrings")[0])
      .then((bytes) => indexSharedStrings(bytes ?? archive.asXml(new Uint8Array()))),
    Promise.all(listed.map(openSheet)),
  ]);
  return { parts, workbookPath, workbook, sheets, strings };
}
