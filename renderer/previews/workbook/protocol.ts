/** What the page and its worker say to each other. The worker reads one file, answers once, and is ended. */
import type { ChartModel } from "../../../pptx-runtime/pptx-engine/portable.ts";
import type { CellArea } from "../../../shared/workbook/index.ts";

export interface XlsxPreviewRequest {
  readonly type: "parse";
  readonly bytes: ArrayBuffer;
  /** Formulas without a stored result are worked out. */
  readonly evaluates: boolean;
}

export type XlsxPreviewAnswer =
  | { readonly type: "preview"; readonly preview: WorkbookPreview }
  | { readonly type: "error"; readonly problem: PreviewProblem };

export type PreviewProblem = "notAWorkbook" | "encrypted" | "refused" | "damaged";

export interface WorkbookPreview {
  readonly mode: "workbook";
  /** Those that people see, in the workbook's order. */
  readonly sheets: readonly PreviewSheet[];
  readonly activeSheet: number;
  /** What cells name by index. */
  readonly looks: readonly CellLook[];
}

export interface PreviewSheet {
  readonly name: string;
  /** With cells, with cells and charts, or with charts alone. */
  readonly renderMode: "grid" | "dashboard" | "chartOnly";
  readonly rowCount: number;
  readonly columnCount: number;
  /** The sheet goes on below. */
  readonly isCut: boolean;
  /**
   * Each the JSON of `ROWS_PER_BLOCK` rows. A text crosses to the page at no cost, and only what comes into sight is
   * parsed there; a million cells as records would hold it up for seconds.
   */
  readonly blocks: readonly string[];
  /** In pixels; zero for what is hidden. */
  readonly rowHeights: Float32Array;
  readonly columnWidths: Float32Array;
  readonly frozenRows: number;
  readonly frozenColumns: number;
  readonly showGridLines: boolean;
  readonly merges: readonly CellArea[];
  readonly charts: readonly PreviewChart[];
}

export const ROWS_PER_BLOCK = 256;

/** The cells of a row from left to right. */
export type PreviewRow = readonly PreviewCell[];

/** Absent fields save room: a sheet has millions of cells. */
export interface PreviewCell {
  /** The column, from 0. */
  readonly c: number;
  /** As it is shown, with its number format. */
  readonly t?: string;
  /** The formula, with its "=". */
  readonly f?: string;
  /** The index of its look. */
  readonly s?: number;
}

/** A subset of CSS. */
export interface CellLook {
  readonly backgroundColor?: string;
  readonly color?: string;
  readonly fontFamily?: string;
  readonly fontSize?: number;
  readonly fontWeight?: "bold";
  readonly fontStyle?: "italic";
  readonly textDecoration?: string;
  readonly textAlign?: "left" | "center" | "right" | "justify";
  readonly alignItems?: "flex-start" | "center";
  readonly whiteSpace?: "pre-wrap";
  readonly paddingLeft?: number;
  readonly borderTop?: string;
  readonly borderRight?: string;
  readonly borderBottom?: string;
  readonly borderLeft?: string;
}

export interface PreviewChart {
  readonly name: string;
  readonly width: number;
  readonly height: number;
  readonly model: ChartModel;
}
