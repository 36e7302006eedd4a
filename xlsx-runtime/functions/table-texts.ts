import { type BaseFunction, type BaseValueObject, StringValueObject } from "@univerjs/engine-formula";
import { type FormulaTable, namesCells, resolveTableReferences } from "../formulas/index.ts";
import { corrected } from "./corrected-functions.ts";
import { each } from "./values.ts";

/** Corrects INDIRECT, which knows no tables. A text such as "Sales[Amount]" may name one of these. */
export const findTables = (own: BaseFunction, tables: () => readonly FormulaTable[]): BaseFunction =>
  corrected(own, (calculate) => (text, ...style) => {
    const spellOut = (one: BaseValueObject) => {
      const given = one.isString() ? String(one.getValue()) : "";
      return given === "" || namesCells(given)
        ? one
        : StringValueObject.create(resolveTableReferences(given, tables()));
    };
    return calculate(each(text, spellOut), ...style);
  });
