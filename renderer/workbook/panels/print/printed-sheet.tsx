/** A sheet as it is printed: a table for each run of columns that fits the paper. */
import type { FWorksheet } from "@univerjs/sheets/facade";
import {
  areaContains,
  type CellArea,
  cellArea,
  columnLabel,
  type HeaderFooterParts,
} from "../../../../shared/workbook/index.ts";
import { type Box, boxOfArea, intersects, type SheetLines } from "../../visuals/layer/placement.ts";
import objectStyles from "../../visuals/layer/visuals.module.css?inline";
import { cellCss } from "./cell-css.ts";
import type { PrintedObject } from "./printed-objects.tsx";

interface PrintedSheetProps {
  readonly sheet: FWorksheet;
  readonly rows: readonly number[];
  /** For each page across, its columns. */
  readonly columnPages: readonly (readonly number[])[];
  /** Repeated on each page. */
  readonly titleRows: readonly number[];
  readonly rowBreaks: readonly number[];
  readonly lines: SheetLines;
  readonly objects: readonly PrintedObject[];
  readonly gridlines: boolean;
  readonly headings: boolean;
  readonly header: HeaderFooterParts | null;
  readonly footer: HeaderFooterParts | null;
  /** What the codes in the header and footer stand for. */
  readonly names: { readonly file: string; readonly sheet: string };
}

const CSS = `
:root { --ui-font: sans-serif; --ui-paper: #fff; }
body { margin: 0; }
table { border-collapse: collapse; table-layout: fixed; width: 0; }
table + table { break-before: page; }
tr { break-inside: avoid; }
td { overflow: visible; padding: 0 2px; line-height: 1.2; }
.object { break-inside: avoid; position: absolute; z-index: 1; font-weight: normal; white-space: normal; }
.object > div { position: absolute; }
.object > div > * { height: 100%; }
.lines td { border: 1px solid #d0d0d0; }
td.heading { color: #555; font: 9pt sans-serif; text-align: center; vertical-align: middle; }
`;

/** As the value of CSS's "content", with the page's numbers counted by the browser. */
function contentOf(text: string, names: PrintedSheetProps["names"]): string {
  const now = new Date();
  const quoted = (plain: string) =>
    `"${plain.replace(/["\\]/g, "\\$&").replace(/\n/g, "\\a ").replaceAll("<", "\\3c ")}"`;
  const codes: Readonly<Record<string, string>> = {
    P: "counter(page)",
    N: "counter(pages)",
    D: quoted(now.toLocaleDateString()),
    T: quoted(now.toLocaleTimeString()),
    F: quoted(names.file),
    A: quoted(names.sheet),
    Z: quoted(""),
    "&": quoted("&"),
  };
  const parts = text.match(/&.|[^&]+|&/gs) ?? [];
  return parts.map((part) => (part.length === 2 && codes[part.charAt(1).toUpperCase()]) || quoted(part)).join(" ");
}

function marginBoxes(
  edge: "top" | "bottom",
  parts: HeaderFooterParts | null,
  names: PrintedSheetProps["names"],
): string {
  return (["left", "center", "right"] as const)
    .flatMap((section) => {
      const text = parts?.[section];
      return text
        ? `@${edge}-${section} { content: ${contentOf(text, names)}; font: 10pt sans-serif; white-space: pre; }`
        : [];
    })
    .join("\n");
}

export function PrintedSheet(props: PrintedSheetProps) {
  const { sheet, rows, columnPages, titleRows, gridlines, headings, header, footer, names } = props;
  const merges = sheet.getMergeData().map((merge) => merge.getRange());
  const pages = columnPages.flatMap((columns, at) => {
    const lastRow = lastShownRow(props, columns, merges) ?? (at === 0 ? rows[0] : undefined);
    return lastRow === undefined ? [] : { columns, lastRow, objects: placeObjects(props, columns, merges) };
  });
  const body = rows.filter((row) => !titleRows.includes(row));
  const margins = `@page { ${marginBoxes("top", header, names)} ${marginBoxes("bottom", footer, names)} }`;
  return (
    <html lang="zh">
      <head>
        <meta charSet="utf-8" />
        <style>{objectStyles + CSS + margins}</style>
      </head>
      <body className={gridlines ? "lines" : undefined}>
        {pages.map(({ columns, lastRow, objects }) => (
          <table key={columns[0]}>
            <colgroup>
              {headings && <col style={{ width: 40 }} />}
              {columns.map((column) => (
                <col key={column} style={{ width: sheet.getColumnWidth(column) }} />
              ))}
            </colgroup>
            {(headings || titleRows.length > 0) && (
              <thead>
                {headings && (
                  <tr>
                    <td className="heading" />
                    {columns.map((column) => (
                      <td key={column} className="heading">
                        {columnLabel(column)}
                      </td>
                    ))}
                  </tr>
                )}
                {titleRows.map((row) => (
                  <PrintedRow
                    {...props}
                    key={row}
                    row={row}
                    columns={columns}
                    merges={merges}
                    above={objects.get(row)}
                  />
                ))}
              </thead>
            )}
            <tbody>
              {body
                .filter((row) => row <= lastRow)
                .map((row) => (
                  <PrintedRow
                    {...props}
                    key={row}
                    row={row}
                    columns={columns}
                    merges={merges}
                    above={objects.get(row)}
                  />
                ))}
            </tbody>
          </table>
        ))}
      </body>
    </html>
  );
}

function boxOfPage({ rows, lines }: PrintedSheetProps, columns: readonly number[]): Box {
  const [startRow = 0, startColumn = 0] = [rows[0], columns[0]];
  return boxOfArea(lines, { startRow, startColumn, endRow: rows.at(-1) ?? 0, endColumn: columns.at(-1) ?? 0 });
}

/** What follows it would be printed as empty pages. */
function lastShownRow(
  props: PrintedSheetProps,
  columns: readonly number[],
  merges: readonly CellArea[],
): number | undefined {
  const { sheet, rows, lines, objects } = props;
  const model = sheet.getSheet();
  const page = boxOfPage(props, columns);
  const ends = objects.flatMap(({ box }) => (intersects(box, page) ? box.top + box.height : []));
  return rows.findLast(
    (row) =>
      boxOfArea(lines, cellArea(row, 0)).top < Math.max(0, ...ends) ||
      columns.some(
        (column) => model.getCellRaw(row, column) || merges.some((merge) => areaContains(merge, row, column)),
      ),
  );
}

/** The cells of a row that are drawn. The first of a merge's cells that is on this page stands for all of them. */
function ownColumns(
  rows: readonly number[],
  columns: readonly number[],
  merges: readonly CellArea[],
  row: number,
): number[] {
  const isFirst = (items: readonly number[], from: number, index: number) => items.find((one) => one >= from) === index;
  return columns.filter((column) => {
    const merge = merges.find((one) => areaContains(one, row, column));
    return !merge || (isFirst(rows, merge.startRow, row) && isFirst(columns, merge.startColumn, column));
  });
}

/** Each object hangs on a row that it begins in or below, and so comes onto that row's page. */
function placeObjects(
  props: PrintedSheetProps,
  columns: readonly number[],
  merges: readonly CellArea[],
): ReadonlyMap<number, readonly ObjectOnPage[]> {
  const { rows, lines, objects } = props;
  const placed = new Map<number, ObjectOnPage[]>();
  const page = boxOfPage(props, columns);
  for (const object of objects) {
    if (!intersects(object.box, page)) continue;
    const row = rows.findLast(
      (one) =>
        boxOfArea(lines, cellArea(one, 0)).top <= object.box.top && ownColumns(rows, columns, merges, one).length > 0,
    );
    const at = row ?? rows[0] ?? 0;
    placed.set(at, [...(placed.get(at) ?? []), { object, page }]);
  }
  return placed;
}

interface ObjectOnPage {
  readonly object: PrintedObject;
  readonly page: Box;
}

/** What reaches beyond the side of the page goes on on the next. The browser would shrink the page to fit it in. */
function AboveCell({ objects, cell }: { readonly objects: readonly ObjectOnPage[]; readonly cell: Box }) {
  return objects.map(({ object: { key, box, content }, page }) => (
    <div
      key={key}
      className="object"
      style={{
        ...{ left: page.left - cell.left, top: box.top - cell.top, width: page.width, height: box.height },
        overflowX: "clip",
      }}
    >
      <div style={{ left: box.left - page.left, top: 0, width: box.width, height: box.height }}>{content}</div>
    </div>
  ));
}

interface PrintedRowProps extends PrintedSheetProps {
  readonly row: number;
  readonly columns: readonly number[];
  readonly merges: readonly CellArea[];
  readonly above?: readonly ObjectOnPage[] | undefined;
}

function PrintedRow({ sheet, row, rows, columns, merges, rowBreaks, headings, lines, above }: PrintedRowProps) {
  const model = sheet.getSheet();
  return (
    <tr style={{ height: sheet.getRowHeight(row), breakBefore: rowBreaks.includes(row) ? "page" : undefined }}>
      {headings && <td className="heading">{row + 1}</td>}
      {ownColumns(rows, columns, merges, row).map((column, place) => {
        const merge = merges.find((one) => areaContains(one, row, column));
        const at = merge ? { row: merge.startRow, column: merge.startColumn } : { row, column };
        const cell = model.getCell(at.row, at.column);
        const text = cell?.p?.body?.dataStream.replace(/\r?\n$/, "").replaceAll("\r", "\n") ?? cell?.v;
        const objects = place === 0 ? above : undefined;
        return (
          <td
            key={column}
            colSpan={merge && columns.filter((one) => one >= column && one <= merge.endColumn).length}
            rowSpan={merge && rows.filter((one) => one >= row && one <= merge.endRow).length}
            style={{
              ...cellCss(model.getComposedCellStyle(at.row, at.column), cell?.t),
              ...(objects && { position: "relative" }),
            }}
          >
            {text === undefined || text === null ? null : String(text)}
            {objects && <AboveCell objects={objects} cell={boxOfArea(lines, cellArea(row, column))} />}
          </td>
        );
      })}
    </tr>
  );
}
