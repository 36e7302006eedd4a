/** Draws the contents of a printed cell. Text extends over empty cells beside it, and no further. */
import {
  BooleanNumber,
  CellValueType,
  CustomRangeType,
  HorizontalAlign,
  type ICellDataForSheetInterceptor,
  type IStyleData,
  type ITextRun,
  type ITextStyle,
  type Nullable,
  VerticalAlign,
  WrapStrategy,
} from "@univerjs/core";
import { DEFAULT_PADDING_DATA, FontCache, getFontStyleString } from "@univerjs/engine-render";
import type { ReactNode } from "react";
import { numberWithin, shrinkage } from "../../grid-extensions/index.ts";
import type { GridStyle } from "../../journal/index.ts";
import { lettersCss, textLines } from "./cell-css.ts";
import { isTurned, OverCell, TurnedText, type WholeCell } from "./over-cell.tsx";

/** The padding on the left and right of a text. */
const PADDING = 4;
const PIXELS_PER_POINT = 4 / 3;

export interface StyledCell {
  readonly cell: Nullable<ICellDataForSheetInterceptor>;
  readonly style: IStyleData;
}

interface CellTextProps extends StyledCell {
  /** The width of the part on this page. */
  readonly width: number;
  readonly height: number;
  /** The whole cell, when it begins or ends on another page. */
  readonly whole: WholeCell | undefined;
  /** The free width on either side, over which the text can extend. */
  readonly before: () => number;
  readonly after: () => number;
}

export function CellText({ cell, style, width, height, whole, before, after }: CellTextProps): ReactNode {
  const text = textOf(cell);
  if (!text) return null;
  const runs = runsOf(cell);
  const shown = lettersOf(text, runs, style);
  if (isTurned(style))
    return (
      <OverCell whole={whole}>
        <TurnedText style={style} cellHeight={height}>
          {shown}
        </TurnedText>
      </OverCell>
    );
  if (whole?.height !== undefined)
    return (
      <OverCell whole={whole}>
        <div style={{ ...WHOLE_HEIGHT, alignContent: PLACES[style.vt ?? VerticalAlign.UNSPECIFIED] }}>{shown}</div>
      </OverCell>
    );
  const box = whole ?? { left: 0, width };
  // An icon stands before the text.
  const room = box.width - PADDING - (cell?.fontRenderExtension?.leftOffset ?? 0);
  const isWrapped = style.tb === WrapStrategy.WRAP;
  const isShort = widthAtMost(text, { cell, style }) <= room;
  const isNumber = cell?.t === CellValueType.NUMBER && !isShort;
  const share =
    (style as GridStyle).shrinks === BooleanNumber.TRUE && !isWrapped && !isShort
      ? shrinkage(text, getFontStyleString(style).fontString, room)
      : 1;
  if (share < 1) return <span style={{ fontSize: `${share}em` }}>{shown}</span>;
  const letters = isNumber
    ? lettersOf(numberWithin(text, getFontStyleString(style).fontString, room), [], style)
    : shown;
  if (!whole && (isShort || isWrapped || isNumber)) return letters;
  const align = style.ht ?? HorizontalAlign.UNSPECIFIED;
  const left = align === HorizontalAlign.RIGHT || align === HorizontalAlign.CENTER ? before() : 0;
  const right = align === HorizontalAlign.RIGHT ? 0 : after();
  return (
    <div style={{ overflowX: "clip", marginLeft: -left - PADDING / 2, marginRight: -right - PADDING / 2 }}>
      <div
        style={{
          marginLeft: left + box.left,
          width: room,
          paddingInline: PADDING / 2,
          // Text that is too long extends over the cell's sides, depending on its alignment.
          ...(!isWrapped && { display: "flex", justifyContent: REACHES_FROM[align] }),
        }}
      >
        {isWrapped ? letters : <div>{letters}</div>}
      </div>
    </div>
  );
}

const WHOLE_HEIGHT = { boxSizing: "border-box", height: "100%", paddingInline: PADDING / 2 } as const;

const PLACES: Readonly<Partial<Record<VerticalAlign, string>>> = {
  [VerticalAlign.UNSPECIFIED]: "end",
  [VerticalAlign.MIDDLE]: "center",
  [VerticalAlign.BOTTOM]: "end",
};

const REACHES_FROM: Readonly<Partial<Record<HorizontalAlign, string>>> = {
  [HorizontalAlign.CENTER]: "center",
  [HorizontalAlign.RIGHT]: "flex-end",
};

function textOf(cell: StyledCell["cell"]): string {
  if (!cell || cell.fontRenderExtension?.isSkip) return "";
  if (cell.t === CellValueType.BOOLEAN) return cell.v ? "TRUE" : "FALSE";
  return cell.p?.body?.dataStream.replace(/\r?\n$/, "").replaceAll("\r", "\n") ?? String(cell.v ?? "");
}

/** The style in which the grid draws links. */
const LINK: ITextStyle = { ul: { s: BooleanNumber.TRUE }, cl: { rgb: "#274fee" } };

function runsOf(cell: StyledCell["cell"]): readonly ITextRun[] {
  const { textRuns = [], customRanges = [] } = cell?.p?.body ?? {};
  const links = customRanges.filter(({ rangeType }) => rangeType === CustomRangeType.HYPERLINK);
  if (textRuns.length === 0)
    return links.map(({ startIndex, endIndex }) => ({ st: startIndex, ed: endIndex + 1, ts: LINK }));
  const isLink = ({ st, ed }: ITextRun) => links.some(({ startIndex, endIndex }) => startIndex < ed && endIndex >= st);
  return textRuns.map((run) => (isLink(run) ? { ...run, ts: { ...run.ts, ...LINK } } : run));
}

const largestSize = ({ cell, style }: StyledCell) =>
  Math.max(style.fs ?? 11, ...runsOf(cell).map(({ ts }) => ts?.fs ?? 0));

const widthAtMost = (text: string, styled: StyledCell) => text.length * largestSize(styled) * PIXELS_PER_POINT;

/** How far a Chinese character reaches below the baseline, as a share of its size. */
const BELOW_BASELINE = 0.12;

/**
 * The distance between the text and the bottom of its cell. As in the grid, it depends on the descent of the font,
 * which is larger for Chinese fonts. Otherwise, a title would touch the border. In a low row, the text is centred.
 */
export function roomBelow({ cell, style }: StyledCell, cellHeight: number): number | undefined {
  const isAtBottom = style.vt !== VerticalAlign.TOP && style.vt !== VerticalAlign.MIDDLE;
  if (!isAtBottom || style.tb === WrapStrategy.WRAP || isTurned(style) || !textOf(cell)) return undefined;
  const size = largestSize({ cell, style }) * PIXELS_PER_POINT;
  const font = FontCache.getMeasureText("A", getFontStyleString(style).fontCache);
  const { fontBoundingBoxAscent: ascent, fontBoundingBoxDescent: descent } = font;
  const baseline = (size + descent - ascent) / 2;
  // One pixel is for the bottom border of the cell.
  const inMiddle = (cellHeight - size) / 2 + BELOW_BASELINE * size - 1;
  const room = Math.min(DEFAULT_PADDING_DATA.b + descent, inMiddle) - baseline;
  return room > 0 ? Math.round(room * 10) / 10 : undefined;
}

/** Whether the text may extend this far to the right of its cell's beginning. */
export function reachesRight({ cell, style }: StyledCell, distance: number): boolean {
  const staysInCell = cell?.t === CellValueType.NUMBER || style.tb === WrapStrategy.WRAP || isTurned(style);
  return !staysInCell && style.ht !== HorizontalAlign.RIGHT && widthAtMost(textOf(cell), { cell, style }) > distance;
}

function lettersOf(text: string, runs: readonly ITextRun[], style: IStyleData): ReactNode {
  const lines = textLines(style);
  const plain = (from: number, to?: number) => {
    const part = text.slice(from, to);
    return lines && part ? (
      <span key={`${from} plain`} style={{ textDecoration: lines }}>
        {part}
      </span>
    ) : (
      part
    );
  };
  let at = 0;
  const parts = runs.flatMap(({ st, ed, ts }) => {
    const between = plain(at, st);
    at = ed;
    return [
      between,
      <span key={st} style={lettersCss(ts ?? {})}>
        {text.slice(st, ed)}
      </span>,
    ];
  });
  return parts.length > 0 ? [...parts, plain(at)] : plain(0);
}
