/** The records for everything that a sheet has besides its cells. */
import type { CellFont, CellStyle } from "./style.ts";

/** A place within a cell. Column and row count from 0, and the offsets are EMU. */
export interface AnchorMarker {
  readonly col: number;
  readonly row: number;
  readonly colOff?: number;
  readonly rowOff?: number;
}

export interface ColumnDefinition {
  /** The width in characters. */
  readonly width?: number;
  readonly customWidth?: boolean;
  readonly hidden?: boolean;
  readonly bestFit?: boolean;
  readonly outlineLevel?: number;
  readonly collapsed?: boolean;
  readonly style?: CellStyle;
}

export interface RowDefinition {
  /** The height in points. */
  readonly height?: number;
  /** Off for a height that only fits the row's texts. */
  readonly customHeight?: boolean;
  readonly hidden?: boolean;
  readonly outlineLevel?: number;
  readonly collapsed?: boolean;
  readonly style?: CellStyle;
  readonly thickTop?: boolean;
  readonly thickBot?: boolean;
}

export interface DataValidation {
  readonly type: string;
  readonly operator?: string;
  readonly list?: readonly string[];
  readonly formula1?: string;
  readonly formula2?: string;
  readonly allowBlank?: boolean;
  readonly showDropDown?: boolean;
  readonly showErrorAlert?: boolean;
  /** "warning" or "information", where a wrong entry isn't refused. */
  readonly errorStyle?: string;
  readonly errorTitle?: string;
  readonly error?: string;
  readonly showInputMessage?: boolean;
  readonly promptTitle?: string;
  readonly prompt?: string;
}

export interface SheetView {
  readonly showGridLines?: boolean;
  readonly showRowColHeaders?: boolean;
  readonly showZeros?: boolean;
  readonly zoomScale?: number;
  readonly rightToLeft?: boolean;
  readonly tabSelected?: boolean;
  readonly view?: string;
}

const ALLOWED_ACTIONS = [
  "formatCells",
  "formatColumns",
  "formatRows",
  "insertColumns",
  "insertRows",
  "insertHyperlinks",
  "deleteColumns",
  "deleteRows",
  "sort",
  "autoFilter",
  "pivotTables",
] as const;

/** The actions that can stay allowed on a protected sheet, in the order of the file format. */
export const PROTECTED_ACTIONS: readonly (typeof ALLOWED_ACTIONS)[number][] = ALLOWED_ACTIONS;

export type SheetProtection = Partial<Readonly<Record<(typeof ALLOWED_ACTIONS)[number], boolean>>> & {
  readonly sheet?: boolean;
  readonly password?: string;
  /** The stored form of a password that isn't known. */
  readonly passwordHash?: string;
  readonly selectLockedCells?: boolean;
  readonly selectUnlockedCells?: boolean;
  readonly objects?: boolean;
  readonly scenarios?: boolean;
};

export interface PageSetup {
  readonly paperSize?: number;
  readonly orientation?: string;
  readonly fitToWidth?: number;
  readonly fitToHeight?: number;
  readonly fitToPage?: boolean;
  readonly scale?: number;
  readonly horizontalDpi?: number;
  readonly verticalDpi?: number;
  readonly firstPageNumber?: number;
}

/** The page margins in inches. */
export interface PageMargins {
  readonly left: number;
  readonly right: number;
  readonly top: number;
  readonly bottom: number;
  readonly header: number;
  readonly footer: number;
}

export interface PrintOptions {
  readonly horizontalCentered?: boolean;
  readonly verticalCentered?: boolean;
  readonly headings?: boolean;
  readonly gridLines?: boolean;
}

export interface HeaderFooter {
  readonly differentOddEven?: boolean;
  readonly differentFirst?: boolean;
  readonly oddHeader?: string;
  readonly oddFooter?: string;
  readonly evenHeader?: string;
  readonly evenFooter?: string;
  readonly firstHeader?: string;
  readonly firstFooter?: string;
}

export type FilterColumn = {
  /** The column's place in the filter's range, from 1. */
  readonly column: number;
} & (
  | {
      readonly type: "custom";
      readonly and?: boolean;
      readonly conditions: readonly { readonly operator?: string; readonly val?: string | number }[];
    }
  | { readonly type: "top10"; readonly top?: boolean; readonly percent?: boolean; readonly val?: number }
  | { readonly type: "value"; readonly items: readonly string[]; readonly blank?: boolean }
  | { readonly type: "dynamic"; readonly dynamicType?: string }
  | { readonly type: "other" }
);

export interface ConditionalRule {
  /** "cellIs", "expression", "iconSet"… */
  readonly type: string;
  readonly operator?: string;
  readonly formulas?: readonly string[];
  readonly style?: CellStyle;
  readonly stopIfTrue?: boolean;
  readonly iconSet?: IconSet;
  /** Colours that run from one point to the next. */
  readonly colorScale?: readonly (Threshold & { readonly color: string })[];
  readonly dataBar?: { readonly color: string; readonly showValue?: boolean; readonly ends: readonly Threshold[] };
}

/** A place among the values: "min", "max", "num", "percent", "percentile" or "formula". */
export interface Threshold {
  readonly type: string;
  readonly val?: string;
}

export interface IconSet {
  readonly name: string;
  readonly showValue?: boolean;
  readonly reverse?: boolean;
  readonly thresholds: readonly Threshold[];
  readonly customIcons?: readonly { readonly iconSet: string; readonly iconId: number }[];
}

export interface ConditionalFormat {
  readonly ref: string;
  readonly rules: readonly ConditionalRule[];
}

export interface TableColumn {
  readonly name: string;
  readonly totalsRowFunction?: string;
  readonly totalsRowFormula?: string;
  readonly totalsRowLabel?: string;
}

export interface Table {
  readonly name: string;
  readonly displayName?: string;
  readonly ref: string;
  readonly columns: readonly TableColumn[];
  readonly totalsRow?: boolean;
  readonly style?: string;
  readonly showFirstColumn?: boolean;
  readonly showLastColumn?: boolean;
  readonly showRowStripes?: boolean;
  readonly showColumnStripes?: boolean;
}

export interface Picture {
  readonly data: Uint8Array;
  /** The format, named by its file extension. */
  readonly format: string;
  readonly altText?: string;
  readonly name?: string;
  readonly from?: AnchorMarker;
  readonly to?: AnchorMarker;
  /** The width in pixels, for a picture without a second corner. */
  readonly width?: number;
  readonly height?: number;
  readonly position?: { readonly x: number; readonly y: number };
  /** The rotation in degrees, clockwise. */
  readonly rotation?: number;
  /** The parts of the picture that are cropped on each side, as fractions of its size. */
  readonly crop?: { readonly left: number; readonly top: number; readonly right: number; readonly bottom: number };
}

export interface CellImage {
  readonly row: number;
  readonly col: number;
  readonly data: Uint8Array;
  readonly format: string;
}

/** Decorative text, which is drawn along the curve of a preset. */
export interface WordArt {
  readonly text: string;
  readonly preset: string;
  readonly from: AnchorMarker;
  readonly to: AnchorMarker;
  readonly fillColor?: string;
  readonly outlineColor?: string;
  readonly font?: Pick<CellFont, "name" | "size" | "bold" | "italic">;
}

/** The outline of a freeform shape, in units of its own. */
export interface ShapePath {
  readonly width: number;
  readonly height: number;
  readonly steps: readonly {
    readonly kind: "moveTo" | "lnTo" | "cubicBezTo" | "close";
    readonly points: readonly { readonly x: number; readonly y: number }[];
  }[];
}

export interface Shape {
  /** A preset's name. */
  readonly type: string;
  readonly from: AnchorMarker;
  readonly to: AnchorMarker;
  readonly fillColor?: string;
  readonly lineColor?: string;
  /** The line width in points. */
  readonly lineWidth?: number;
  /** "dash", "sysDot"… */
  readonly lineDash?: string;
  /** Arrows at the start and at the end of a line. */
  readonly startsWithArrow?: boolean;
  readonly endsWithArrow?: boolean;
  /** Takes the place of the preset. */
  readonly path?: ShapePath;
  /** The rotation in degrees. */
  readonly rotation?: number;
  readonly flipH?: boolean;
  readonly flipV?: boolean;
  readonly text?: string;
  readonly font?: Pick<CellFont, "bold" | "size" | "name" | "color">;
  /** Texts are in the middle, unless this says otherwise. */
  readonly horizontal?: "l" | "ctr" | "r" | "just";
  readonly vertical?: "t" | "ctr" | "b";
}

export interface ChartSeries {
  /** References with their sheet, such as "Sheet1!$B$2:$B$9". */
  readonly name?: string;
  readonly categories?: string;
  readonly values?: string;
}

/** A document of another program: its bytes, or the path of the file that it is linked to. */
export interface OleObject {
  readonly progId?: string;
  readonly data?: Uint8Array;
  readonly linkPath?: string;
  readonly picture: { readonly data: Uint8Array; readonly format: string };
  readonly from: AnchorMarker;
  readonly to: AnchorMarker;
}

export interface FormControl {
  readonly type: string;
  readonly text?: string;
  readonly macro?: string;
  readonly from: AnchorMarker;
  readonly to: AnchorMarker;
  readonly linkedCell?: string;
  readonly inputRange?: string;
  readonly checked?: string;
  readonly dropLines?: number;
  readonly min?: number;
  readonly max?: number;
  readonly inc?: number;
  readonly page?: number;
  readonly val?: number;
  readonly selType?: string;
  readonly noThreeD?: boolean;
  readonly _shapeId?: number;
  readonly _ctrlPropXml?: string;
}

export interface IgnoredError {
  readonly sqref: string;
  readonly numberStoredAsText?: boolean;
  readonly formula?: boolean;
  readonly formulaRange?: boolean;
  readonly unlockedFormula?: boolean;
  readonly evalError?: boolean;
  readonly twoDigitTextYear?: boolean;
  readonly emptyRef?: boolean;
  readonly listDataValidation?: boolean;
  readonly calculatedColumn?: boolean;
}
