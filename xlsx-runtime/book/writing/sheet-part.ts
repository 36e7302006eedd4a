/** A sheet's part, with the parts that belong to it. */
import { xmlTag } from "../../../ooxml/portable.ts";
import { addressOf, refOf } from "../model/addresses.ts";
import type { PageMargins } from "../model/features.ts";
import type { Worksheet } from "../model/worksheet.ts";
import { sheetDataXml } from "./cells.ts";
import { drawingXml, hasDrawing } from "./drawing.ts";
import { legacyElements } from "./legacy-drawing.ts";
import { EXTENSION_NS, listTag, mainPart, storedText, words } from "./markup.ts";
import { officeType, type PackageParts } from "./package-parts.ts";
import { breaksXml, headerFooterXml, marginsXml, pageSetupXml, printOptionsXml } from "./page-setup.ts";
import { autoFilterXml, conditionalFormatsXml, customIconsXml, ignoredErrorsXml, validationsXml } from "./rules.ts";
import { columnsXml, protectionXml, sheetFormatXml, sheetPropertiesXml, sheetViewsXml } from "./sheet-looks.ts";
import { addressText, cellsWith, type Writing } from "./sheet-writing.ts";
import { tableXml } from "./tables.ts";

/** The order that a sheet's elements must have. */
const ORDER = words(
  "sheetPr dimension sheetViews sheetFormatPr cols sheetData sheetCalcPr sheetProtection protectedRanges scenarios autoFilter sortState dataConsolidate customSheetViews mergeCells phoneticPr conditionalFormatting dataValidations hyperlinks printOptions pageMargins pageSetup headerFooter rowBreaks colBreaks customProperties cellWatches ignoredErrors smartTags drawing legacyDrawing legacyDrawingHF drawingHF picture oleObjects AlternateContent controls webPublishItems tableParts extLst",
);

const DEFAULT_MARGINS: PageMargins = {
  left: 0.7,
  right: 0.7,
  top: 0.787_401_574_999_999_96,
  bottom: 0.787_401_574_999_999_96,
  header: 0.3,
  footer: 0.3,
};

function placeOf(xml: string): number {
  const name = /^<(?:\w+:)?(\w+)/.exec(xml)?.[1] ?? "";
  return ORDER.indexOf(name);
}

function hyperlinksXml(sheet: Worksheet, path: string, parts: PackageParts): string {
  const links = cellsWith(sheet, "hyperlink").map(({ row, col, has }) => {
    const { target, location, tooltip, display } = has;
    return xmlTag("hyperlink", {
      ref: addressOf(row, col),
      "r:id": target ? parts.link(path, "hyperlink", addressText(target), true) : undefined,
      location,
      tooltip: tooltip && storedText(tooltip),
      display: display && storedText(display),
    });
  });
  return links.length > 0 ? xmlTag("hyperlinks", {}, links.join("")) : "";
}

function drawingElement(sheet: Worksheet, path: string, { parts, media }: Writing): string {
  if (!hasDrawing(sheet)) return "";
  const drawing = parts.next("xl/drawings/drawing#.xml");
  const xml = drawingXml(sheet, {
    picture: (picture) => media.link(drawing, picture),
    chart: (chart) =>
      parts.link(
        drawing,
        "chart",
        parts.add(parts.next("xl/charts/chart#.xml"), officeType("drawingml.chart"), chart.xml),
      ),
  });
  parts.add(drawing, officeType("drawing"), xml);
  return xmlTag("drawing", { "r:id": parts.link(path, "drawing", drawing) });
}

function tableElements(sheet: Worksheet, path: string, { parts }: Writing): string {
  const entries = sheet.tables.map((table) => {
    const part = parts.next("xl/tables/table#.xml");
    const id = Number(/\d+/.exec(part)?.[0]);
    const link = parts.link(path, "table", parts.add(part, officeType("spreadsheetml.table"), tableXml(table, id)));
    return xmlTag("tablePart", { "r:id": link });
  });
  return listTag("tableParts", entries);
}

const CONTROL_NAMESPACES = {
  "xmlns:mc": "http://schemas.openxmlformats.org/markup-compatibility/2006",
  "xmlns:x14": EXTENSION_NS,
  "xmlns:xdr": "http://schemas.openxmlformats.org/drawingml/2006/spreadsheetDrawing",
};

function worksheetXml(sheet: Worksheet, path: string, writing: Writing): string {
  const { styles } = writing;
  const used = sheet.getUsedRange();
  const merges = sheet.merges.map((merge) => xmlTag("mergeCell", { ref: refOf(merge) }));
  const elements = [
    sheetPropertiesXml(sheet),
    xmlTag("dimension", { ref: used ? refOf(used) : "A1" }),
    sheetViewsXml(sheet),
    sheetFormatXml(sheet),
    columnsXml(sheet, styles),
    sheetDataXml(sheet, writing.cellImages, writing),
    protectionXml(sheet),
    autoFilterXml(sheet),
    listTag("mergeCells", merges),
    conditionalFormatsXml(sheet, styles),
    validationsXml(sheet),
    hyperlinksXml(sheet, path, writing.parts),
    printOptionsXml(sheet),
    marginsXml(sheet.pageMargins),
    pageSetupXml(sheet),
    headerFooterXml(sheet),
    breaksXml("rowBreaks", sheet.rowBreaks),
    breaksXml("colBreaks", sheet.colBreaks),
    ignoredErrorsXml(sheet),
    drawingElement(sheet, path, writing),
    ...legacyElements(sheet, path, writing),
    tableElements(sheet, path, writing),
    customIconsXml(sheet),
    ...sheet.preservedXml,
  ].filter((xml) => xml !== "");
  if (sheet.preservedXml.length > 0) elements.sort((left, right) => placeOf(left) - placeOf(right));
  return mainPart("worksheet", elements.join(""), sheet.formControls.length > 0 ? CONTROL_NAMESPACES : {});
}

export function toChartSheetXml(sheet: Worksheet, drawing: string): string {
  const view = xmlTag("sheetView", { zoomScale: 99, workbookViewId: 0, zoomToFit: 1 });
  const content = [
    "<sheetPr/>",
    xmlTag("sheetViews", {}, view),
    marginsXml(sheet.pageMargins ?? DEFAULT_MARGINS),
    pageSetupXml(sheet),
    drawing,
  ];
  return mainPart("chartsheet", content.join(""));
}

export function toDialogSheetXml(sheet: Worksheet, legacyDrawing: string): string {
  const view = xmlTag("sheetView", { showRowColHeaders: 0, showZeros: 0, showOutlineSymbols: 0, workbookViewId: 0 });
  const content = [
    xmlTag("sheetViews", {}, view),
    '<sheetFormatPr baseColWidth="10" defaultColWidth="1" defaultRowHeight="5.65" customHeight="1"/>',
    '<sheetProtection sheet="1"/>',
    marginsXml(sheet.pageMargins ?? DEFAULT_MARGINS),
    legacyDrawing,
  ];
  return mainPart("dialogsheet", content.join(""));
}

/** Adds the sheet to the package, and returns the workbook's link to it. */
export function addSheetPart(sheet: Worksheet, bookPath: string, writing: Writing): string {
  const { parts, sheetIndex } = writing;
  const kind = sheet._isChartSheet ? "chartsheet" : sheet._isDialogSheet ? "dialogsheet" : "worksheet";
  const path = `xl/${kind}s/sheet${sheetIndex + 1}.xml`;
  const xml = {
    chartsheet: () => toChartSheetXml(sheet, drawingElement(sheet, path, writing)),
    dialogsheet: () => toDialogSheetXml(sheet, legacyElements(sheet, path, writing)[0] ?? ""),
    worksheet: () => worksheetXml(sheet, path, writing),
  }[kind]();
  return parts.link(bookPath, kind, parts.add(path, officeType(`spreadsheetml.${kind}`), xml));
}
