/** What the page and its worker say to each other. The worker reads one file, answers once, and is ended. */
import type { ChartModel } from "../../../pptx-runtime/file/portable.ts";
import type { CellArea, VisualObject } from "../../../shared/workbook/index.ts";

export interface XlsxPreviewRequest {
  readonly type: "parse";
  readonly bytes: ArrayBuffer;
  /** Formulas without a stored result are worked out. */
  readonly evaluates: boolean;
  readonly title: string;
}

export type XlsxPreviewAnswer =
  | { readonly type: "preview"; readonly preview: XlsxPreview }
  | { readonly type: "error"; readonly problem: PreviewProblem };

export type PreviewProblem = "notAWorkbook" | "encrypted" | "refused" | "damaged";

export type XlsxPreview = WorkbookPreview | DocumentPreview;

/** A workbook with drawings over its cells, as a document that holds all it needs. */
export interface DocumentPreview {
  readonly mode: "html";
  readonly html: string;
}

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
  /** The colours of columns that are filled as a whole. */
  readonly bands: readonly { readonly startColumn: number; readonly endColumn: number; readonly color: string }[];
  /** Shown below the cells. */
  readonly charts: readonly PreviewChart[];
  readonly drawings: readonly Drawing[];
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
  /** The parts of a text that is not all of one font, each with the index of its look. */
  readonly r?: readonly (readonly [text: string, look?: number])[];
  /** What somebody noted on it. */
  readonly n?: string;
}

/** A subset of CSS. */
export interface CellLook {
  readonly backgroundColor?: string;
  readonly backgroundImage?: string;
  readonly backgroundSize?: string;
  readonly backgroundPosition?: string;
  readonly color?: string;
  readonly fontFamily?: string;
  readonly fontSize?: number;
  readonly fontWeight?: "bold" | "normal";
  readonly fontStyle?: "italic" | "normal";
  readonly textDecoration?: string;
  readonly textAlign?: "left" | "center" | "right" | "justify";
  readonly verticalAlign?: "sub" | "super";
  readonly writingMode?: "vertical-rl";
  readonly textOrientation?: "upright";
  readonly rotate?: string;
  readonly alignItems?: "flex-start" | "center" | "flex-end";
  readonly whiteSpace?: "pre-wrap";
  readonly overflow?: "clip";
  readonly paddingLeft?: number;
  readonly borderTop?: string;
  readonly borderRight?: string;
  readonly borderBottom?: string;
  readonly borderLeft?: string;
}

export interface Box {
  readonly left: number;
  readonly top: number;
  readonly width: number;
  readonly height: number;
}

/** Over the cells, in the sheet's pixels: a picture by an address that holds it, or a shape. */
export type Drawing = { readonly visual: VisualObject; readonly box: Box } & (
  | { readonly kind: "picture"; readonly address: string }
  | { readonly kind: "shape"; readonly equation?: MathPiece }
);

/** A text, or an element of MathML. */
export type MathPiece =
  | string
  | {
      readonly name: string;
      readonly attributes?: Readonly<Record<string, string>>;
      readonly pieces: readonly MathPiece[];
    };

export interface PreviewChart {
  /** Among the workbook's drawings. */
  readonly id: string;
  readonly name: string;
  readonly width: number;
  readonly height: number;
  readonly model: ChartModel;
}
