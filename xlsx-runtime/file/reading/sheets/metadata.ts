import type { XmlElement } from "../../../../ooxml/index.ts";
import { compact } from "../../../../shared/index.ts";
import {
  type EmbeddedObject,
  type FilterColumn,
  type FilterRule,
  filterColumnSchema,
  filterColumnStateSchema,
  type PivotTablePart,
  parseArea,
  parseCell,
  SHEET_LIMITS,
  type SheetComment,
  type SheetTable,
  type SparklineGroup,
  sparklineTypeSchema,
  type WorksheetMetadata,
} from "../../../../shared/workbook/index.ts";
import type { PackageSheet, WorkbookParts } from "../../package/index.ts";
import { atLeast, extensionsOf, finite, itemsOf, textAttr, unlessNone } from "../attributes.ts";
import { colorOf, type Palette } from "../formats/colors.ts";
import { differentialStyle, type Formats } from "../formats/styles.ts";
import { tableLook, withOuterColumns } from "../formats/table-looks.ts";
import type { SheetFeatures } from "./features.ts";
import { readCounts, readLayout } from "./layout.ts";
import { textOf } from "./rich-text.ts";
import { threadsAsNotes } from "./threads.ts";

/** `frame` is the sheet's root, without its cells. */
export function readSheetMetadata(
  parts: WorkbookParts,
  sheet: PackageSheet,
  frame: XmlElement,
  features: SheetFeatures,
  formats: Formats,
  people: XmlElement | undefined,
): WorksheetMetadata {
  const linked = (kind: string) => [...new Set(parts.linked(sheet.path, kind))];
  const pivots = linked("pivotTable")
    .slice(0, SHEET_LIMITS.pivotRanges)
    .flatMap((path) => pivotOf(parts, path, formats) ?? []);
  const threads = threadsAsNotes(parts.root(linked("threadedComment")[0]), people);
  return compact({
    id: sheet.id,
    name: sheet.name,
    hidden: sheet.hidden,
    hasNoCells: sheet.xml.dataStart < sheet.xml.dataEnd ? undefined : true,
    ...readCounts(sheet.xml, features),
    ...readLayout(frame, formats.palette),
    tables: linked("table").flatMap((path) => tableOf(parts.root(path), formats) ?? []),
    comments: commentsOf(parts.root(linked("comments")[0]), threads, formats.palette),
    pivotRanges: pivots.flatMap(({ outputRef }) => parseArea(outputRef) ?? []),
    pivotTables: pivots.slice(0, SHEET_LIMITS.pivotTables),
    sparklines: sparklinesOf(frame, formats.palette),
    filterColumns: readFilterColumns(frame.child("autoFilter"), formats),
    embeddedObjects: unlessNone(embeddedObjectsOf(frame)),
  });
}

function embeddedObjectsOf(frame: XmlElement): EmbeddedObject[] {
  return itemsOf(frame, "oleObjects")
    .slice(0, SHEET_LIMITS.embeddedObjects)
    .map((object) => {
      const from = object.at("objectPr", "anchor", "from");
      const [row, column] = ["row", "col"].map((name) => atLeast(0, finite(from?.child(name)?.text)));
      const start = row !== undefined && column !== undefined ? { row, column } : undefined;
      return compact({ program: object.attr("progId") ?? "", start });
    });
}

function tableOf(table: XmlElement | undefined, formats: Formats): SheetTable | undefined {
  const range = parseArea(table?.attr("ref"));
  if (!table || !range) return undefined;
  const info = table.child("tableStyleInfo");
  const look = withOuterColumns(
    tableLook(info?.attr("name"), formats),
    info?.flag("showFirstColumn"),
    info?.flag("showLastColumn"),
  );
  const showColumnStripes = info?.flag("showColumnStripes") ?? false;
  return compact({
    range,
    headerRowCount: atLeast(0, table.int("headerRowCount")) ?? 1,
    totalsRowCount: atLeast(1, table.int("totalsRowCount")),
    showRowStripes: info?.flag("showRowStripes") ?? false,
    showColumnStripes,
    name: table.attr("displayName") ?? table.attr("name"),
    columns: itemsOf(table, "tableColumns").map((column) => textAttr(column, "name") ?? ""),
    styleName: info?.attr("name"),
    filterColumns: readFilterColumns(table.child("autoFilter"), formats),
    ...look,
  });
}

function pivotOf(parts: WorkbookParts, path: string, formats: Formats): PivotTablePart | undefined {
  const pivot = parts.root(path);
  const outputRef = pivot?.child("location")?.attr("ref");
  if (!pivot || !outputRef) return undefined;
  const info = pivot.child("pivotTableStyleInfo");
  const { headerFill, headerFontColor, wholeTableFill, stripeFill } = tableLook(info?.attr("name"), formats);
  return compact({
    path,
    cachePath: parts.linked(path, "pivotCacheDefinition")[0] || null,
    outputRef,
    pageCount: pivot.child("pageFields")?.children.length,
    headerFill,
    headerFontColor,
    wholeTableFill,
    stripeFill: info?.flag("showRowStripes") ? stripeFill : undefined,
    firstDataRow: atLeast(0, pivot.child("location")?.int("firstDataRow")),
    rowGrandTotals: pivot.flag("rowGrandTotals") ?? true,
  });
}

function commentsOf(
  root: XmlElement | undefined,
  threads: ReturnType<typeof threadsAsNotes>,
  palette: Palette,
): SheetComment[] {
  const authors = itemsOf(root, "authors");
  return itemsOf(root, "commentList").flatMap((comment) => {
    const cell = parseCell(comment.attr("ref"));
    const author = authors[comment.int("authorId") ?? 0]?.text ?? "";
    const note = threads.get(comment.attr("ref")) ?? { author, text: textOf(comment.child("text"), palette).value };
    return cell ? [{ ...cell, ...note }] : [];
  });
}

function sparklinesOf(frame: XmlElement, palette: Palette): SparklineGroup[] {
  const groups = extensionsOf(frame, "sparklineGroups").flatMap((list) => list.all("sparklineGroup"));
  return groups.slice(0, SHEET_LIMITS.sparklines).map((group) => {
    const cells = itemsOf(group, "sparklines").flatMap((line) => {
      const [cell, sourceRef] = [line.child("sqref")?.text, line.child("f")?.text];
      return cell && parseCell(cell) && sourceRef ? [{ cell, sourceRef }] : [];
    });
    return compact({
      type: sparklineTypeSchema.safeParse(group.attr("type")).data ?? "line",
      color: colorOf(group.child("colorSeries"), palette),
      negativeColor: colorOf(group.child("colorNegative"), palette),
      cells: cells.slice(0, SHEET_LIMITS.sparklineCells),
    });
  });
}

/** The criteria of a filter by column. Undefined if all rows are visible. */
function readFilterColumns(filter: XmlElement | undefined, formats: Formats): FilterColumn[] | undefined {
  const columns = (filter?.all("filterColumn") ?? []).flatMap((column) => {
    const colId = column.int("colId") ?? 0;
    if (column.children.every(({ name }) => name === "extLst")) return [];
    const read = filterColumnStateSchema.safeParse(compact({ colId, ...criteriaOf(column, formats) }));
    // Filters by icon and those of newer programs are not supported.
    return read.data ?? filterColumnSchema.safeParse({ colId }).data ?? [];
  });
  return columns.length > 0 ? columns : undefined;
}

function criteriaOf(column: XmlElement, formats: Formats): Partial<FilterColumn> {
  const [values, customs, color] = ["filters", "customFilters", "colorFilter"].map((name) => column.child(name));
  if (customs)
    return {
      customs: {
        ...(customs.flag("and") && { and: true }),
        filters: customs.all("customFilter").map((one) =>
          compact({
            val: textAttr(one, "val") ?? "",
            operator: one.attr("operator") as "equal" | undefined,
          }),
        ),
      },
    };
  if (color) {
    const dxf = itemsOf(formats.styleSheet, "dxfs")[color.int("dxfId") ?? -1];
    const style = dxf && differentialStyle(dxf, formats);
    const isFill = color.flag("cellColor") ?? true;
    return { color: { of: isFill ? "fill" : "font", value: (isFill ? style?.fillColor : style?.fontColor) ?? null } };
  }
  if (!values) return { rule: ruleOf(column) };
  const dates = values.all("dateGroupItem").map(dateGroupOf);
  const others = compact({
    values: values.all("filter").map((one) => textAttr(one, "val") ?? ""),
    blank: values.flag("blank") || undefined,
  });
  return dates.length > 0 ? { rule: { kind: "dates", dates, ...others } } : others;
}

function ruleOf(column: XmlElement): FilterRule | undefined {
  const [dynamic, top] = ["dynamicFilter", "top10"].map((name) => column.child(name));
  const bounds = (element: XmlElement, ...names: string[]) => names.map((name) => finite(element.attr(name)));
  if (dynamic) {
    const [val, maxVal] = bounds(dynamic, "val", "maxVal");
    return compact({ kind: "dynamic" as const, type: dynamic.attr("type") ?? "", val, maxVal });
  }
  if (!top) return undefined;
  const [val = 10, filterVal] = bounds(top, "val", "filterVal");
  const [isBottom, isPercent] = [top.flag("top") === false || undefined, top.flag("percent") || undefined];
  return compact({ kind: "top" as const, isBottom, isPercent, val, filterVal });
}

const DATE_PARTS: readonly string[] = ["year", "month", "day", "hour", "minute", "second"];

/** The parts of the date up to the one by which the dates are grouped. */
function dateGroupOf(group: XmlElement) {
  const last = DATE_PARTS.indexOf(group.attr("dateTimeGrouping") ?? "");
  const parts = DATE_PARTS.slice(0, last < 0 ? undefined : last + 1).map((part) => [part, group.int(part)]);
  return compact(Object.fromEntries(parts)) as { year: number };
}
