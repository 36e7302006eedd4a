import type { Workbook } from "../model/workbook.ts";
import { addCellImages } from "./cell-images.ts";
import { Media } from "./media.ts";
import { type BookPart, officeType, PackageParts } from "./package-parts.ts";
import { corePropertiesXml, customPropertiesXml, extendedPropertiesXml } from "./properties.ts";
import { SharedStringTable } from "./shared-strings.ts";
import { addSheetPart } from "./sheet-part.ts";
import { StyleRegistry } from "./style-registry.ts";
import { connectionsXml, workbookXml } from "./workbook-part.ts";

const BOOK = "xl/workbook.xml";
const CORE_PROPERTIES = "http://schemas.openxmlformats.org/package/2006/relationships/metadata/core-properties";
const MICROSOFT_RELATIONSHIPS = "http://schemas.microsoft.com/office/2006/relationships";

function bookType({ vbaProject, isTemplate }: Workbook): string {
  const kind = isTemplate ? "template" : "sheet";
  return vbaProject
    ? `application/vnd.ms-excel.${kind}.macroEnabled.main+xml`
    : officeType(`spreadsheetml.${kind}.main`);
}

function addProperties(workbook: Workbook, parts: PackageParts): void {
  const { coreProperties, customProperties } = workbook;
  parts.add(
    "docProps/core.xml",
    "application/vnd.openxmlformats-package.core-properties+xml",
    corePropertiesXml(coreProperties),
  );
  parts.add("docProps/app.xml", officeType("extended-properties"), extendedPropertiesXml(workbook));
  parts.link("", "officeDocument", BOOK);
  parts.link("", CORE_PROPERTIES, "docProps/core.xml");
  parts.link("", "extended-properties", "docProps/app.xml");
  if (customProperties.length === 0) return;
  const type = officeType("custom-properties");
  parts.link("", "custom-properties", parts.add("docProps/custom.xml", type, customPropertiesXml(customProperties)));
}

/** The parts of the workbook's package, still to be packed. */
export function writeWorkbook(workbook: Workbook): BookPart[] {
  workbook._syncLegacyProperties();
  const parts = new PackageParts();
  const media = new Media(parts);
  const styles = new StyleRegistry(workbook.defaultFont);
  const strings = new SharedStringTable();
  const images = addCellImages(workbook, BOOK, parts, media);
  const ids = workbook.sheets.map((sheet, sheetIndex) => {
    const cellImages = images[sheetIndex] ?? new Map<string, number>();
    const { date1904 } = workbook;
    return addSheetPart(sheet, BOOK, { parts, media, styles, strings, date1904, sheetIndex, cellImages });
  });
  const add = (kind: string, path: string, type: string, content: string | Uint8Array | undefined) => {
    if (content) parts.link(BOOK, kind, parts.add(path, type, content));
  };
  // The styles and shared texts are complete now, after all sheets were written.
  add("styles", "xl/styles.xml", officeType("spreadsheetml.styles"), styles.toXml());
  add("sharedStrings", "xl/sharedStrings.xml", officeType("spreadsheetml.sharedStrings"), strings.toXml());
  add("theme", "xl/theme/theme1.xml", officeType("theme"), workbook.themeXml);
  add("connections", "xl/connections.xml", officeType("spreadsheetml.connections"), connectionsXml(workbook));
  add(
    `${MICROSOFT_RELATIONSHIPS}/vbaProject`,
    "xl/vbaProject.bin",
    "application/vnd.ms-office.vbaProject",
    workbook.vbaProject?.bytes,
  );
  parts.add(BOOK, bookType(workbook), workbookXml(workbook, ids));
  addProperties(workbook, parts);
  return parts.all();
}
