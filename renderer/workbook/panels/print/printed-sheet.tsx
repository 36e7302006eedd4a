import type { FWorksheet } from "@univerjs/sheets/facade";
import { stemOf } from "../../../../shared/index.ts";
import { type CellArea, cellArea, columnLabel, type HeaderFooterParts } from "../../../../shared/workbook/index.ts";
import { currentLanguage } from "../../../ui-kit/index.ts";
import { fontFaceRules } from "../../fonts/index.ts";
import { contentsOf } from "../../grid/index.ts";
import { type Box, boxOfArea, intersects, objectStyles } from "../../visuals/index.ts";
import type { HeaderFooterLooks, HeaderFooterState, SectionLook } from "../page/header-footer.ts";
import { type PrintedHeaderPicture, pictureContent } from "./header-pictures.ts";
import { OVER_CELL_CSS } from "./over-cell.tsx";
import { HEADINGS } from "./paper.ts";
import {
  type AreaProps,
  type ObjectOnPage,
  ownColumns,
  PrintedRow,
  reachingText,
  type SheetContents,
} from "./printed-row.tsx";
import { ICONS_CSS } from "./rule-marks.ts";
import { type PrintedArea, pageStarts, type Sections, sectionsOf } from "./sheet-pages.ts";

interface PrintedSheetProps extends SheetContents {
  readonly areas: readonly PrintedArea[];
  /** Whether the cells are centred between the margins. */
  readonly isCentered: { readonly across: boolean; readonly down: boolean };
  readonly headerFooter: HeaderFooterState;
  /** The pictures in the header and footer. */
  readonly pictures: readonly PrintedHeaderPicture[];
  /** The scale of the header and footer, which follow that of the cells. */
  readonly scale: number;
  /** The names that replace the codes in the header and footer. */
  readonly names: { readonly file: string; readonly sheet: string };
}

const CSS = `
:root { --ui-font: sans-serif; --ui-paper: #fff; }
body { margin: 0; print-color-adjust: exact; }
table { border-collapse: collapse; table-layout: fixed; width: 0; }
.across + .across { break-before: page; }
tr { break-inside: avoid; }
td { overflow: visible; padding: 0 2px; }
.object { break-inside: avoid; position: absolute; z-index: 1; font-weight: normal; white-space: normal; }
.object > div { position: absolute; }
.object > div > * { height: 100%; }
.lines td { border: 1px solid #d0d0d0; }
tr.headings { height: ${HEADINGS.height}px; }
td.heading { color: #555; font: 9pt sans-serif; text-align: center; vertical-align: middle; }
`;

const quoted = (plain: string) =>
  `"${plain.replace(/["\\]/g, "\\$&").replace(/\n/g, "\\a ").replaceAll("<", "\\3c ")}"`;

/** The text as a value for CSS's "content", in which the browser counts the pages. */
function contentOf(text: string, names: PrintedSheetProps["names"], picture = quoted("")): string {
  const now = new Date();
  const codes: Readonly<Record<string, string>> = {
    P: "counter(page)",
    N: "counter(pages)",
    D: quoted(now.toLocaleDateString(currentLanguage())),
    T: quoted(now.toLocaleTimeString(currentLanguage())),
    F: quoted(names.file),
    A: quoted(names.sheet),
    Z: quoted(""),
    G: picture,
    "&": quoted("&"),
  };
  const parts = text.match(/&.|[^&]+|&/gs) ?? [];
  return parts.map((part) => (part.length === 2 && codes[part.charAt(1).toUpperCase()]) || quoted(part)).join(" ");
}

const PICTURE_PLACES = {
  top: { left: "LH", center: "CH", right: "RH" },
  bottom: { left: "LF", center: "CF", right: "RF" },
} as const;

/**
 * The place of a header's picture. One that is higher than the margin extends behind the cells, not beyond the paper.
 */
function picturePlace(edge: "top" | "bottom", { fromEdge, height }: PrintedHeaderPicture, scale: number): string {
  // A picture that is too high for its box would overflow at the bottom, so it is shifted up.
  const room = edge === "bottom" ? `margin-top: -${height * scale}pt;` : "";
  return `vertical-align: ${edge}; padding-${edge}: ${fromEdge}in; ${room}`;
}

function marginBoxes(
  edge: "top" | "bottom",
  parts: HeaderFooterParts | null,
  looks: HeaderFooterLooks = {},
  { names, scale, pictures }: Pick<PrintedSheetProps, "names" | "scale" | "pictures">,
): string {
  return (["left", "center", "right"] as const)
    .flatMap((section) => {
      const text = parts?.[section];
      if (!text) return [];
      const picture = pictures.find(({ place }) => place === PICTURE_PLACES[edge][section]);
      const content = contentOf(text, names, picture && pictureContent(picture, scale));
      const place = picture ? picturePlace(edge, picture, scale) : "";
      return `@${edge}-${section} { content: ${content}; ${sectionCss(looks[section], scale)} white-space: pre; ${place} }`;
    })
    .join("\n");
}

function sectionCss({ font, size = 10, color, bold, italic }: SectionLook = {}, scale: number): string {
  const family = font ? `${quoted(font)}, sans-serif` : "sans-serif";
  const style = [italic && "italic", bold && "bold", `${size * scale}pt`, family].filter(Boolean).join(" ");
  return `font: ${style};${color ? ` color: ${color};` : ""}`;
}

export function PrintedSheet({
  areas,
  headerFooter,
  names,
  scale,
  pictures,
  isCentered,
  ...contents
}: PrintedSheetProps) {
  const { header, footer, looks } = headerFooter;
  const margins = `@page {
    ${marginBoxes("top", header, looks?.header, { names, scale, pictures })}
    ${marginBoxes("bottom", footer, looks?.footer, { names, scale, pictures })}
  }`;
  // A page that is filled to the last pixel would be followed by an empty one.
  const placement = [
    isCentered.across && "table { margin-inline: auto; }",
    isCentered.down && `.across { align-content: center; min-height: ${Math.floor(contents.pageHeight) - 2}px; }`,
  ];
  return (
    <html lang="zh">
      <head>
        <meta charSet="utf-8" />
        <title>{stemOf(names.file)}</title>
        <style>
          {fontFaceRules() +
            objectStyles +
            ICONS_CSS +
            CSS +
            OVER_CELL_CSS +
            margins +
            placement.filter(Boolean).join("")}
        </style>
      </head>
      <body className={contents.gridlines ? "lines" : undefined}>
        {areas.map((area) => (
          <PagesOfArea key={`${area.rows[0]} ${area.columnPages[0]?.[0]}`} {...contents} {...area} />
        ))}
      </body>
    </html>
  );
}

function PagesOfArea(props: AreaProps) {
  const { rows, columnPages } = props;
  const sections = sectionsOf(props);
  return columnPages.flatMap((columns, at) => {
    const lastRow = lastFilledRow(props, columns) ?? (at === 0 ? rows[0] : undefined);
    return lastRow === undefined
      ? []
      : [<PagesDown key={columns[0]} {...props} sections={sections} columns={columns} lastRow={lastRow} />];
  });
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
  const { objects, breaks } = placeObjects(props, sections, columns, shown);
  // Empty rows at the end are left out, or they would be printed as empty pages.
  const last = Math.max(lastRow, ...objects.keys());
  const rowsOf = (section: readonly number[]) =>
    section.map((row, at) => (
      <PrintedRow
        {...props}
        key={row}
        forcedBreaks={breaks}
        section={section}
        at={at}
        shown={shown}
        columns={columns}
        above={objects.get(row)}
      />
    ));
  const widths = (
    <colgroup>
      {headings && <col style={{ width: HEADINGS.width }} />}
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
              <tr className="headings">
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
        <tbody>{rowsOf(body.filter((row) => row <= last))}</tbody>
      </table>
    </div>
  );
}

function boxOfPage({ rows, lines }: AreaProps, columns: readonly number[]): Box {
  const [startRow = 0, startColumn = 0] = [rows[0], columns[0]];
  return boxOfArea(lines, { startRow, startColumn, endRow: rows.at(-1) ?? 0, endColumn: columns.at(-1) ?? 0 });
}

/**
 * The last row with contents in these columns. Absent when there is none. Objects over the cells add their own rows.
 */
function lastFilledRow(props: AreaProps, columns: readonly number[]): number | undefined {
  const { sheet, rows, objects } = props;
  const [model, contentAt] = [sheet.getSheet(), contentsOf(sheet)];
  const filled = rows.findLast(
    (row) =>
      columns.some((column) => contentAt(row, column) || model.getMergedCell(row, column)) ||
      reachingText(props, row, columns[0] ?? 0),
  );
  const page = boxOfPage(props, columns);
  return filled ?? (objects.some(({ box }) => intersects(box, page)) ? rows[0] : undefined);
}

const mergesOn = (sheet: FWorksheet, columns: readonly number[]): readonly CellArea[] =>
  sheet
    .getSheet()
    .getMergeData()
    .filter(({ startColumn, endColumn }) => startColumn <= (columns.at(-1) ?? 0) && endColumn >= (columns[0] ?? 0));

interface PlacedObjects {
  readonly objects: ReadonlyMap<number, readonly ObjectOnPage[]>;
  /** Rows that begin a page for certain, so that what reaches over several pages is cut where they end. */
  readonly breaks: readonly number[];
}

/** Attaches each object to a row in which it begins, or one above, so that it is printed on that row's page. */
function placeObjects(
  props: AreaProps,
  sections: Sections,
  columns: readonly number[],
  shown: readonly number[],
): PlacedObjects {
  const { sheet, rows, lines, objects } = props;
  const { opening, titles, body } = sections;
  const placed = new Map<number, ObjectOnPage[]>();
  const page = boxOfPage(props, columns);
  const topOf = (row: number) => boxOfArea(lines, cellArea(row, 0)).top;
  const starts = pageStarts(sheet, props, props, sections);
  // An object on a repeated title row would be repeated with it.
  const places = [opening, body.length > 0 ? body : titles]
    .flatMap((section) => section.map((row, at) => ({ section, row, at })))
    .filter(({ section, at }) =>
      ownColumns(sheet, section, at, shown, columns[0]).some((column) => column >= (columns[0] ?? 0)),
    );
  let cutPages = 0;
  for (const object of objects) {
    const { box } = object;
    if (!intersects(box, page)) continue;
    const end = box.top + box.height;
    // Fractions of a pixel don't count.
    const first = Math.max(
      0,
      starts.findLastIndex((row) => topOf(row) <= box.top),
    );
    const last = Math.max(
      first,
      starts.findLastIndex((row) => topOf(row) < end - 1),
    );
    if (last > first) cutPages = Math.max(cutPages, last);
    for (let at = first; at <= last; at += 1) {
      const [start, next] = [starts[at] ?? 0, starts[at + 1]];
      const top = at === first ? box.top : topOf(start);
      const bottom = at === last || next === undefined ? end : topOf(next);
      const isHere = ({ row }: { readonly row: number }) => row >= start && (next === undefined || row < next);
      const place = places.findLast((one) => isHere(one) && topOf(one.row) <= top) ?? places.find(isHere);
      const row = place?.row ?? rows[0] ?? 0;
      const part = { ...page, top, height: bottom - top };
      placed.set(row, [...(placed.get(row) ?? []), { object, part, isCut: last > first }]);
    }
  }
  // Otherwise, the browser would move a merged cell to a new page, and leave the page before it half empty.
  const merges = mergesOn(sheet, columns).filter(({ startRow, endRow }) => endRow > startRow);
  const cutsMerge = (row: number) => merges.some(({ startRow, endRow }) => row > startRow && row <= endRow);
  return { objects: placed, breaks: starts.filter((row, at) => at > 0 && (at <= cutPages || cutsMerge(row))) };
}
