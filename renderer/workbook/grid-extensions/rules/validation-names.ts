import { DataValidationType, type IDataValidationRuleBase } from "@univerjs/core";
import { DataValidatorRegistryService, FORMULA1, FORMULA2 } from "@univerjs/data-validation";
import { deserializeListOptions } from "@univerjs/sheets";
import { compact } from "../../../../shared/index.ts";
import type { WorkbookFile } from "../../../../shared/workbook/index.ts";
import { shownNumber } from "../../../../xlsx-runtime/numbers/index.ts";
import { type Disposer, type GridRuntime, inReverse, wrapMethod } from "../../grid/index.ts";
import type { LazyWorkbook, Ref } from "../../view/index.ts";

const PATCHED = [
  DataValidationType.LIST,
  DataValidationType.CUSTOM,
  DataValidationType.DECIMAL,
  DataValidationType.WHOLE,
  DataValidationType.DATE,
  DataValidationType.TEXT_LENGTH,
];

const DAY_SECONDS = 86_400;
const SHORT_DATE = "yyyy/m/d";

/** The rule with its dates and times as cells display them. Rules store them as numbers. */
function withMoments(rule: IDataValidationRuleBase, file: WorkbookFile | undefined): IDataValidationRuleBase {
  const { type, formula1, formula2 } = rule;
  const isDate = type === DataValidationType.DATE;
  if (!isDate && type !== DataValidationType.TIME) return rule;
  const shown = (limit: string | undefined) => {
    const value = Number(limit || Number.NaN);
    if (!Number.isFinite(value)) return limit;
    const seconds = Math.round(value * DAY_SECONDS) % DAY_SECONDS;
    const date = isDate ? (file?.shortDateFormat ?? SHORT_DATE) : "";
    const time = isDate && seconds === 0 ? "" : seconds % 60 === 0 ? "h:mm" : "h:mm:ss";
    return shownNumber(`${date} ${time}`.trim(), value, isDate && file?.date1904) ?? limit;
  };
  return { ...rule, ...compact({ formula1: shown(formula1), formula2: shown(formula2) }) };
}

/** Names rules by their conditions, so that people can distinguish two lists. */
export function patchValidationRuleNames({ univer }: GridRuntime, lazyWorkbookRef: Ref<LazyWorkbook>): Disposer {
  const registry = univer.__getInjector().get(DataValidatorRegistryService);
  const disposers = PATCHED.flatMap((type) => {
    const validator = registry.getValidatorItem(type);
    if (!validator) return [];
    return [
      wrapMethod(validator, "generateRuleErrorMessage", (say) => (rule, position) => {
        return say(withMoments(rule, lazyWorkbookRef.current?.file), position);
      }),
      wrapMethod(validator, "generateRuleName", (name) => (stored) => {
        const rule = withMoments(stored, lazyWorkbookRef.current?.file);
        const { formula1 = "", formula2 = "" } = rule;
        const listed = type === DataValidationType.LIST ? sourceOf(rule) : undefined;
        return (listed ? `${validator.titleStr} ${listed}` : name(rule))
          .replaceAll(FORMULA1, () => formula1)
          .replaceAll(FORMULA2, () => formula2);
      }),
    ];
  });
  return inReverse(disposers);
}

function sourceOf({ formula1 }: IDataValidationRuleBase): string | undefined {
  const source = formula1?.trim();
  if (!source) return undefined;
  return source.startsWith("=") ? source.slice(1).replaceAll("$", "") : deserializeListOptions(source).join(", ");
}
