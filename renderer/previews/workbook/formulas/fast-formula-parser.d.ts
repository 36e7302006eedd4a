declare module "fast-formula-parser" {
  interface CellReference {
    readonly sheet?: string;
    readonly row: number;
    readonly col: number;
  }

  interface RangeReference {
    readonly sheet?: string;
    readonly from: CellReference;
    readonly to: CellReference;
  }

  type Scalar = string | number | boolean | null;
  /** A cell may hold an error, which formulas pass on. */
  type CellContent = Scalar | Error;

  interface Argument {
    readonly value: CellContent | CellContent[][];
    readonly isArray?: boolean;
    readonly omitted?: boolean;
  }

  interface Configuration {
    readonly onCell?: (reference: CellReference) => CellContent;
    readonly onRange?: (reference: RangeReference) => CellContent[][];
    readonly onVariable?: (name: string, sheet: string) => CellReference | RangeReference | null;
    readonly functions?: Readonly<Record<string, (...args: Argument[]) => unknown>>;
  }

  export default class FormulaParser {
    constructor(configuration?: Configuration);
    parse(formula: string, position: CellReference, allowsArray?: boolean): unknown;
    /** Errors such as #DIV/0!, which functions throw and formulas give. */
    static readonly FormulaError: {
      new (name: string): Error;
      readonly DIV0: Error;
      readonly NA: Error;
      readonly NUM: Error;
      readonly VALUE: Error;
    };
  }
}
