import { correctFormula, type FormulaFault, formulaFault } from "../../../xlsx-runtime/formulas/index.ts";
import { defineMessages } from "../../ui-kit/index.ts";

const t = defineMessages({
  openText: ['公式中的文字少了结尾的英文引号（"）', 'A text in the formula lacks its closing quote (")'],
  missing: ["公式少了“{sign}”", "The formula lacks a {sign}"],
  tooMany: ["公式多了一个“{sign}”", "The formula has a {sign} too many"],
  semicolon: ["公式里请用英文逗号（,）分隔，不要用分号", "Use commas in the formula, not semicolons"],
  foreign: ["公式里这个位置不能用“{sign}”", "The formula can't have {sign} there"],
  noValue: ["公式里“{sign}”前面少了内容", "Something is missing before {sign} in the formula"],
  noOperator: ["公式里“{sign}”前面少了运算符", "The formula lacks an operator before {sign}"],
  endsEarly: ["公式没写完，“{sign}”后面少了内容", "The formula isn't finished: something is missing after {sign}"],
  fewArguments: ["函数 {sign} 的参数太少", "The function {sign} has too few arguments"],
  manyArguments: ["函数 {sign} 的参数太多", "The function {sign} has too many arguments"],
  otherWorkbook: [
    "公式不能引用其他工作簿（{sign}），请先把要用的数据复制到这个工作簿",
    "Formulas can't refer to other workbooks ({sign}). Copy the data into this one first",
  ],
});

const OBJECTIONS: Readonly<Record<FormulaFault["kind"], (values: { sign: string }) => string>> = {
  "open text": t.openText,
  missing: t.missing,
  "too many": t.tooMany,
  foreign: ({ sign }) => (sign === ";" ? t.semicolon() : t.foreign({ sign })),
  "no value": t.noValue,
  "no operator": t.noOperator,
  "ends early": t.endsEarly,
  "few arguments": t.fewArguments,
  "many arguments": t.manyArguments,
  "other workbook": t.otherWorkbook,
};

/** The message for a text that isn't a valid formula. */
export function formulaFaultText(text: string): string | undefined {
  const fault = formulaFault(text);
  return fault && OBJECTIONS[fault.kind](fault);
}

/** The message for a text that remains invalid after automatic corrections. */
export const formulaObjection = (text: string) => formulaFaultText(correctFormula(text));
