/** A sheet as it is printed: a table for each run of columns that fits the paper. */
import type { FWorksheet } from "@univerjs/sheets/facade";
import { sumOf } from "../../../../shared/index.ts";
import { cellArea, columnLabel, type HeaderFooterParts } from "../../../../shared/workbook/index.ts";
import { type Box, boxOfArea, intersects, objectStyles, type SheetLines } from "../../visuals/index.ts";
import type { HeaderFooterLooks, HeaderFooterState, SectionLook } from "../page/header-footer.ts";
import { cellCss } from "./cell-css.ts";
import { CellText } from "./printed-cell.tsx";
import type { PrintedObject } from "./printed-objects.tsx";
import { ICONS_CSS, ruleMarksCss } from "./rule-marks.ts";

/** Each begins a page of its own. */
interface PrintedArea {
  readonly rows: readonly number[];
  /** For each page across, its columns. */
  readonly columnPages: readonly (readonly number[])[];
  /** Repeated on each page that doesn't begin with them or before them. */
  readonly titleRows: readonly number[];
  readonly titleColumns: readonly number[];
  readonly rowBreaks: readonly number[];
}

interface SheetContents {
  readonly sheet: FWorksheet;
  readonly lines: SheetLines;
  readonly objects: readonly PrintedObject[];
  readonly gridlines: boolean;
  readonly headings: boolean;
}

interface PrintedSheetProps extends SheetContents {
  readonly areas: readonly PrintedArea[];
  /** Between the margins. */
  readonly isCentered: boolean;
  /** Given when the sheet stands in the middle of it. */
  readonly pageHeight: number | undefined;
  readonly headerFooter: HeaderFooterState;
  /** What the codes in the header and footer stand for. */
  readonly names: { readonly file: string; readonly sheet: string };
}

const CSS = `
:root { --ui-font: sans-serif; --ui-paper: #fff; }
body { margin: 0; print-color-adjust: exact; }
table { border-collapse: collapse; table-layout: fixed; width: 0; }
.across + .across { break-before: page; }
tr { break-inside: avoid; }
td { overflow: visible; padding: 0 2px; line-height: 1.2; }
.object { break-inside: avoid; position: absolute; z-index: 1; font-weight: normal; white-space: normal; }
.object > div { position: absolute; }
.object > div > * { height: 100%; }
.lines td { border: 1px solid #d0d0d0; }
td.heading { color: #555; font: 9pt sans-serif; text-align: center; vertical-align: middle; }
`;

const quoted = (plain: string) =>
  `"${plain.replace(/["\\]/g, "\\$&").replace(/\n/g, "\\a ").replaceAll("<", "\\3c ")}"`;

/** As the value of CSS's "content", with the page's numbers counted by the browser. */
function contentOf(text: string, names: PrintedSheetProps["names"]): string {
  const now = new Date();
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
  looks: HeaderFooterLooks = {},
  names: PrintedSheetProps["names"],
): string {
  return (["left", "center", "right"] as const)
    .flatMap((section) => {
      const text = parts?.[section];
      const look = sectionCss(looks[section]);
      return text ? `@${edge}-${section} { content: ${contentOf(text, names)}; ${look} white-space: pre; }` : [];
    })
    .join("\n");
}

function sectionCss({ font, size = 10, color, bold, italic }: SectionLook = {}): string {
  const family = font ? `${quoted(font)}, sans-serif` : "sans-serif";
  const style = [italic && "italic", bold && "bold", `${size}pt`, family].filter(Boolean).join(" ");
  return `font: ${style};${color ? ` color: ${color};` : ""}`;
}

export function PrintedSheet({ areas, headerFooter, names, isCentered, pageHeight, ...contents }: PrintedSheetProps) {
  const { header, footer, looks } = headerFooter;
  const margins = `@page {
    ${marginBoxes("top", header, looks?.header, names)}
    ${marginBoxes("bottom", footer, looks?.footer, names)}
  }`;
  // A page that is filled to the last pixel would be followed by an empty one.
  const placement = [
    isCentered && "table { margin-inline: auto; }",
    pageHeight !== undefined && `.across { align-content: center; min-height: ${Math.floor(pageHeight) - 2}px; }`,
  ];
  return (
    <html lang="zh">
      <head>
        <meta charSet="utf-8" />
        <style>{objectStyles + ICONS_CSS + CSS + margins + placement.filter(Boolean).join("")}</style>
      </head>
      <body className={contents.gridlines ? "lines" : undefined}>
        {areas.map((area) => (
          <PagesOfArea key={`${area.rows[0]} ${area.columnPages[0]?.[0]}`} {...contents} {...area} />
        ))}
      </body>
    </html>
  );
}

type AreaProps = SheetContents & PrintedArea;

function PagesOfArea(props: AreaProps) {
  const { rows, columnPages, titleRows } = props;
  const [firstTitle = 0, lastTitle = -1] = [titleRows[0], titleRows.at(-1)];
  const sections: Sections = {
    opening: rows.filter((row) => row < firstTitle),
    titles: titleRows,
    body: rows.filter((row) => row > lastTitle),
  };
  return columnPages.flatMap((columns, at) => {
    const lastRow = lastShownRow(props, columns) ?? (at === 0 ? rows[0] : undefined);
    return lastRow === undefined
      ? []
      : [<PagesDown key={columns[0]} {...props} sections={sections} columns={columns} lastRow={lastRow} />];
  });
}

/** Rows that stand together in the document; a merge doesn't reach from one section into the next. */
interface Sections {
  /** What comes before the titles is printed once. */
  readonly opening: readonly number[];
  readonly titles: readonly number[];
  readonly body: readonly number[];
}

interface PagesDownProps extends AreaProps {
  readonly sections: Sections;
  readonly columns: readonly number[];
  readonly lastRow: number;
}

function PagesDown({ sections, columns, lastRow, ...props }: PagesDownProps) {
  const { sheet, headings, titleColumns } = props;
  const { opening, titles, body } = sections;
  const repeated = titleColumns.filter((column) => column < (columns[0] ?? 0));
  const shown = [...repeated, ...columns];
  const objects = placeObjects(props, sections, columns, shown);
  const rowsOf = (section: readonly number[]) =>
    section.map((row, at) => (
      <PrintedRow
        {...props}
        key={row}
        section={section}
        at={at}
        shown={shown}
        columns={columns}
        above={objects.get(row)}
      />
    ));
  const widths = (
    <colgroup>
      {headings && <col style={{ width: 40 }} />}
      {shown.map((column) => (
        <col key={column} style={{ width: sheet.getColumnWidth(column) }} />
      ))}
    </colgroup>
  );
  return (
    <div className="across">
      {opening.length > 0 && (
        <table>
          {widths}
          <tbody>{rowsOf(opening)}</tbody>
        </table>
      )}
      <table>
        {widths}
        {(headings || titles.length > 0) && (
          <thead>
            {headings && (
              <tr>
                <td className="heading" />
                {shown.map((column) => (
                  <td key={column} className="heading">
                    {columnLabel(column)}
                  </td>
                ))}
              </tr>
            )}
            {rowsOf(titles)}
          </thead>
        )}
        <tbody>{rowsOf(body.filter((row) => row <= lastRow))}</tbody>
      </table>
    </div>
  );
}

function boxOfPage({ rows, lines }: AreaProps, columns: readonly number[]): Box {
  const [startRow = 0, startColumn = 0] = [rows[0], columns[0]];
  return boxOfArea(lines, { startRow, startColumn, endRow: rows.at(-1) ?? 0, endColumn: columns.at(-1) ?? 0 });
}

/** What follows it would be printed as empty pages. */
function lastShownRow(props: AreaProps, columns: readonly number[]): number | undefined {
  const { sheet, rows, lines, objects } = props;
  const model = sheet.getSheet();
  const page = boxOfPage(props, columns);
  const end = Math.max(0, ...objects.flatMap(({ box }) => (intersects(box, page) ? box.top + box.height : [])));
  return rows.findLast(
    (row) =>
      boxOfArea(lines, cellArea(row, 0)).top < end ||
      columns.some((column) => model.getCellRaw(row, column) || model.getMergedCell(row, column)),
  );
}

/** The cells of a row that are drawn. The first of a merge's cells that is on this page stands for all of them. */
function ownColumns(
  sheet: FWorksheet,
  section: readonly number[],
  at: number,
  columns: readonly number[],
): readonly number[] {
  const row = section[at] ?? 0;
  const rowBefore = section[at - 1] ?? -1;
  return columns.filter((column, place) => {
    const merge = sheet.getSheet().getMergedCell(row, column);
    return !merge || (rowBefore < merge.startRow && (columns[place - 1] ?? -1) < merge.startColumn);
  });
}

/** Each object hangs on a row that it begins in or below, and so comes onto that row's page. */
function placeObjects(
  props: AreaProps,
  { opening, titles, body }: Sections,
  columns: readonly number[],
  shown: readonly number[],
): ReadonlyMap<number, readonly ObjectOnPage[]> {
  const { sheet, rows, lines, objects } = props;
  const placed = new Map<number, ObjectOnPage[]>();
  const page = boxOfPage(props, columns);
  const places = [opening, titles, body].flatMap((section) => section.map((row, at) => ({ section, row, at })));
  for (const object of objects) {
    if (!intersects(object.box, page)) continue;
    const place = places.findLast(
      ({ section, row, at }) =>
        boxOfArea(lines, cellArea(row, 0)).top <= object.box.top &&
        ownColumns(sheet, section, at, shown).some((column) => column >= (columns[0] ?? 0)),
    );
    const row = place?.row ?? rows[0] ?? 0;
    placed.set(row, [...(placed.get(row) ?? []), { object, page }]);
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

interface PrintedRowProps extends AreaProps {
  readonly section: readonly number[];
  /** The row's place in its section. */
  readonly at: number;
  /** With the titles that are repeated. */
  readonly shown: readonly number[];
  readonly columns: readonly number[];
  readonly above: readonly ObjectOnPage[] | undefined;
}

function PrintedRow({ sheet, section, at, shown, columns, rowBreaks, headings, lines, above }: PrintedRowProps) {
  const model = sheet.getSheet();
  const row = section[at] ?? 0;
  const own = ownColumns(sheet, section, at, shown);
  const holder = own.find((column) => column >= (columns[0] ?? 0));
  const widthOf = (column: number) => sheet.getColumnWidth(column);
  const isEmpty = (column: number) => {
    const cell = model.getCellRaw(row, column);
    return !cell?.p && (cell?.v ?? "") === "" && !model.getMergedCell(row, column);
  };
  const emptyWidths = (beside: readonly number[]) => {
    const end = beside.findIndex((column) => !isEmpty(column));
    return beside.slice(0, end < 0 ? undefined : end).map(widthOf);
  };
  return (
    <tr style={{ height: sheet.getRowHeight(row), breakBefore: rowBreaks.includes(row) ? "page" : undefined }}>
      {headings && <td className="heading">{row + 1}</td>}
      {own.map((column) => {
        const merge = model.getMergedCell(row, column);
        const { startRow, startColumn, endRow, endColumn } = merge ?? cellArea(row, column);
        const cell = model.getCell(startRow, startColumn);
        const style = model.getComposedCellStyle(startRow, startColumn);
        const across = shown.filter((one) => one >= column && one <= endColumn);
        const rowsDown = section.slice(at, at + endRow - row + 1).filter((one) => one <= endRow).length;
        const objects = column === holder ? above : undefined;
        return (
          <td
            key={column}
            colSpan={merge ? across.length : undefined}
            rowSpan={merge ? rowsDown : undefined}
            style={{
              ...cellCss(style, cell?.t),
              ...ruleMarksCss(cell, style.bg?.rgb ?? undefined),
              ...(objects && { position: "relative" }),
            }}
          >
            <CellText
              cell={cell}
              style={style}
              width={sumOf(across.map(widthOf))}
              before={() => (merge ? [] : emptyWidths(shown.slice(0, shown.indexOf(column)).reverse()))}
              after={() => (merge ? [] : emptyWidths(shown.slice(shown.indexOf(column) + 1)))}
            />
            {objects && <AboveCell objects={objects} cell={boxOfArea(lines, cellArea(row, column))} />}
          </td>
        );
      })}
    </tr>
  );
}
