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
  /** The value of a cell, which may be an error. */
  type CellContent = Scalar | Error;
  type Operand = CellContent | CellContent[][];

  interface Argument {
    readonly value: Operand;
    readonly isArray?: boolean;
    readonly omitted?: boolean;
  }

  type SheetFunction = (...args: Argument[]) => Operand;

  interface Configuration {
    readonly onCell?: (reference: CellReference) => CellContent;
    readonly onRange?: (reference: RangeReference) => CellContent[][];
    readonly onVariable?: (name: string, sheet: string) => CellReference | RangeReference | null;
    readonly functions?: Readonly<Record<string, SheetFunction>>;
    readonly functionsNeedContext?: Readonly<Record<string, (parser: FormulaParser, ...args: unknown[]) => unknown>>;
  }

  export default class FormulaParser {
    constructor(configuration?: Configuration);
    /** Functions that receive references instead of values. */
    readonly funsNeedContextAndNoDataRetrieve: string[];
    readonly functions: Record<string, SheetFunction>;
    readonly utils: {
      extractRefValue(operand: unknown): { readonly val: Operand };
      applyInfix(left: unknown, operator: string, right: unknown): Operand;
      applyPrefix(signs: readonly string[], operand: unknown): Operand;
      /** Applies an operator to two single values. */
      _applyInfix(
        left: { readonly val: CellContent },
        operator: string,
        right: { readonly val: CellContent },
      ): CellContent;
      _applyPrefix(signs: readonly string[], value: CellContent): CellContent;
    };
    parse(formula: string, position: CellReference): CellContent;
    /** Converts the value or reference that results from a formula to what `parse` returns. */
    checkFormulaResult(operand: unknown): CellContent;
    /** Errors such as #DIV/0!, which functions throw and formulas return. */
    static readonly FormulaError: {
      new (name: string): Error;
      readonly DIV0: Error;
      readonly NA: Error;
      readonly NUM: Error;
      readonly VALUE: Error;
    };
  }
}
