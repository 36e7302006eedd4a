/**
 * The messages between the page and its worker. The worker reads one file, answers once, and is terminated. It can be
 * asked before to prepare, so that it has loaded everything when the file comes.
 */
import type { ChartModel } from "../../../pptx-runtime/file/portable.ts";
import type { CellArea, VisualObject } from "../../../shared/workbook/index.ts";

export type XlsxPreviewRequest = XlsxFile | { readonly type: "prepare" };

export interface XlsxFile {
  readonly type: "parse";
  readonly bytes: ArrayBuffer;
  /** Whether formulas without a stored result are computed. */
  readonly evaluates: boolean;
  readonly title: string;
}

export type XlsxPreviewAnswer =
  | { readonly type: "preview"; readonly preview: XlsxPreview }
  | { readonly type: "error"; readonly problem: PreviewProblem };

export type PreviewProblem = "notAWorkbook" | "encrypted" | "refused" | "damaged";

export type XlsxPreview = WorkbookPreview | DocumentPreview;

/** A workbook with drawings over its cells, as a complete HTML document. */
export interface DocumentPreview {
  readonly mode: "html";
  readonly html: string;
}

export interface WorkbookPreview {
  readonly mode: "workbook";
  /** The visible sheets in the order of the workbook. */
  readonly sheets: readonly PreviewSheet[];
  readonly activeSheet: number;
  /** The formats to which cells refer by their index. */
  readonly looks: readonly CellLook[];
}

export interface PreviewSheet {
  readonly name: string;
  /** Whether the sheet has only cells, cells and charts, or only charts. */
  readonly renderMode: "grid" | "dashboard" | "chartOnly";
  readonly rowCount: number;
  readonly columnCount: number;
  /** Whether the sheet has further rows that aren't included. */
  readonly isCut: boolean;
  /**
   * Blocks of `ROWS_PER_BLOCK` rows as JSON. A text can be sent to the page without effort, and only the visible blocks
   * are parsed there. A million cells as objects would block the page for seconds.
   */
  readonly blocks: readonly string[];
  /** The heights in pixels. Zero for hidden rows. */
  readonly rowHeights: Float32Array;
  readonly columnWidths: Float32Array;
  readonly frozenRows: number;
  readonly frozenColumns: number;
  readonly showGridLines: boolean;
  readonly merges: readonly CellArea[];
  /** The colours of completely filled columns. */
  readonly bands: readonly { readonly startColumn: number; readonly endColumn: number; readonly color: string }[];
  /** The charts, which are shown below the cells. */
  readonly charts: readonly PreviewChart[];
  readonly drawings: readonly Drawing[];
}

export const ROWS_PER_BLOCK = 256;

/** The cells of a row from left to right. */
export type PreviewRow = readonly PreviewCell[];

/** A cell. Fields are left out if possible, since a sheet has millions of cells. */
export interface PreviewCell {
  /** The index of the column. */
  readonly c: number;
  /** The text in the cell's number format. */
  readonly t?: string;
  /** The formula with its "=". */
  readonly f?: string;
  /** The index of the format. */
  readonly s?: number;
  /** The parts of a text with several formats, each with the index of its format. */
  readonly r?: readonly (readonly [text: string, look?: number])[];
  /** The text of the cell's note. */
  readonly n?: string;
}

/** A format as a subset of CSS. */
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

/**
 * A drawing over the cells, with its bounds in pixels of the sheet. It is either a picture with a data URL or a shape.
 */
export type Drawing = { readonly visual: VisualObject; readonly box: Box } & (
  | { readonly kind: "picture"; readonly address: string }
  | { readonly kind: "shape"; readonly equation?: MathPiece }
);

/** A text or a MathML element. */
export type MathPiece =
  | string
  | {
      readonly name: string;
      readonly attributes?: Readonly<Record<string, string>>;
      readonly pieces: readonly MathPiece[];
    };

export interface PreviewChart {
  /** The id of the chart among the workbook's drawings. */
  readonly id: string;
  readonly name: string;
  readonly width: number;
  readonly height: number;
  readonly model: ChartModel;
}
