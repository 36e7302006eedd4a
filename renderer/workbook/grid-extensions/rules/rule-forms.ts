/**
 * Checks the forms of validations and conditional formats. They stay open, with a reason, if no file can store the
 * rule.
 */
import {
  DataValidationType,
  ICommandService,
  type IDataValidationRuleBase,
  type IRange,
  IUniverInstanceService,
  type Workbook,
} from "@univerjs/core";
import { DataValidatorRegistryScope, DataValidatorRegistryService } from "@univerjs/data-validation";
import { IDefinedNamesService, isReferenceString, LexerTreeBuilder } from "@univerjs/engine-formula";
import { deserializeListOptions } from "@univerjs/sheets";
import {
  AddCfCommand,
  CFRuleType,
  CFSubRuleType,
  CFValueType,
  type IAddCfCommandParams,
  SetCfCommand,
} from "@univerjs/sheets-conditional-formatting";
import {
  AddSheetDataValidationCommand,
  type IAddSheetDataValidationCommandParams,
  type IUpdateSheetDataValidationSettingCommandParams,
  SheetDataValidationModel,
  UpdateSheetDataValidationSettingCommand,
} from "@univerjs/sheets-data-validation";
import { isRecord } from "../../../../shared/index.ts";
import { MAX_LISTED_ITEMS } from "../../../../shared/workbook/index.ts";
import { resolveTableReferences, soundFormula } from "../../../../xlsx-runtime/formulas/index.ts";
import { withFixedSource } from "../../features/index.ts";
import { formulaObjection, tablesOf } from "../../formulas/index.ts";
import { type Disposer, type GridRuntime, inReverse, wrapMethod } from "../../grid/index.ts";
import type { LazyWorkbook, Ref } from "../../view/index.ts";
import { t } from "../texts.ts";

/** Removes a second "=" from a formula. The fields begin with one, and people type or paste another one after it. */
const withOneSign = (text: string) => text.replace(/^=(?:\s*=)+/, "=");

function objectionTo(type: string, text = ""): string | undefined {
  if (text.startsWith("=")) return formulaObjection(withOneSign(text));
  const length = type === DataValidationType.LIST ? deserializeListOptions(text).join().length : 0;
  return length > MAX_LISTED_ITEMS ? t.listTooLong({ n: MAX_LISTED_ITEMS }) : undefined;
}

const NAME = /^=([\p{L}_\\][\p{L}\p{N}_.\\]*)$/u;

interface Place {
  readonly unitId?: string | undefined;
  readonly subUnitId?: string | undefined;
  readonly ranges?: readonly IRange[] | undefined;
}

type Corrector = (text: string) => string;

/** Corrects the formulas in the limits of colour scales, data bars and icon sets. */
function correctLimits(part: unknown, correct: Corrector): void {
  if (!isRecord(part) && !Array.isArray(part)) return;
  if (isRecord(part) && part.type === CFValueType.formula && typeof part.value === "string")
    part.value = correct(part.value);
  for (const inner of Object.values(part)) correctLimits(inner, correct);
}

export function refuseUnfitRules({ univer }: GridRuntime, lazyWorkbookRef: Ref<LazyWorkbook>): Disposer {
  const injector = univer.__getInjector();
  const validators = injector.get(DataValidatorRegistryService).getValidatorsByScope(DataValidatorRegistryScope.SHEET);
  const validations = injector.get(SheetDataValidationModel);
  const workbooks = injector.get(IUniverInstanceService);
  const definedNames = injector.get(IDefinedNamesService);

  /** The undefined name that a list uses as its source. Such a list would be empty and reject every entry. */
  function unknownName(source: string, unitId: string): string | undefined {
    const name = NAME.exec(source)?.[1];
    if (!name) return undefined;
    const ofGrid = Object.values(definedNames.getDefinedNameMap(unitId) ?? {});
    const known = [...ofGrid, ...(lazyWorkbookRef.current?.file.definedNames ?? [])];
    return known.some((one) => one.name.toLowerCase() === name.toLowerCase()) ? undefined : name;
  }

  /**
   * Replaces tables in a rule's formulas by their cells, since files allow no tables there. The ranges grow with the
   * tables.
   */
  function correctorFor({ unitId = "", subUnitId = "", ranges }: Place): Corrector {
    const sheetName = workbooks.getUnit<Workbook>(unitId)?.getSheetBySheetId(subUnitId)?.getName();
    const lazy = lazyWorkbookRef.current;
    return (text) => {
      if (!text.startsWith("=")) return text;
      const sound = soundFormula(withOneSign(text)) ?? text;
      return lazy ? resolveTableReferences(sound, tablesOf(lazy), { sheetName, row: ranges?.[0]?.startRow }) : sound;
    };
  }

  const disposers = (validators ?? []).map((validator) =>
    wrapMethod(validator, "validatorFormula", (validate) => (rule, unitId, subUnitId) => {
      const isList = rule.type === DataValidationType.LIST;
      const formula1 = objectionTo(rule.type, rule.formula1);
      // For a list, the grid keeps the colours of the items in `formula2`.
      const formula2 = isList ? undefined : objectionTo(rule.type, rule.formula2);
      if (formula1 || formula2) return { success: false, formula1, formula2 };
      if (!isList || !rule.formula1) return validate(rule, unitId, subUnitId);
      // The grid stores a list without items as "[]", and would accept that as an item.
      if (deserializeListOptions(rule.formula1).length === 0)
        return validate({ ...rule, formula1: "" }, unitId, subUnitId);
      const source = correctorFor({ unitId, subUnitId, ranges: rule.ranges })(rule.formula1);
      // The grid accepts few formulas as the source of a list. It rejects names and most functions.
      if (!source.startsWith("=") || isReferenceString(source.slice(1)))
        return validate({ ...rule, formula1: source }, unitId, subUnitId);
      const name = unknownName(source, unitId);
      return name ? { success: false, formula1: t.unknownName({ name }) } : { success: true };
    }),
  );
  // This method counts the missing brackets of a formula. The form of a conditional format accepts any formula with a
  // count of 0, so invalid ones get -1.
  const brackets = wrapMethod(injector.get(LexerTreeBuilder), "checkIfAddBracket", (count) => (formula) => {
    return count(formula) || (formula.startsWith("=") && formulaObjection(withOneSign(formula)) ? -1 : 0);
  });

  const corrections = injector.get(ICommandService).beforeCommandExecuted(({ id, params }) => {
    if (id === AddCfCommand.id || id === SetCfCommand.id) {
      const { unitId, subUnitId, rule: format } = params as IAddCfCommandParams;
      const correct = correctorFor({ unitId, subUnitId, ranges: format.ranges });
      const { rule } = format;
      if (rule.type !== CFRuleType.highlightCell) correctLimits(rule, correct);
      else if (rule.subType === CFSubRuleType.formula) rule.value = correct(rule.value);
    } else if (id === AddSheetDataValidationCommand.id) {
      const { rule, ...place } = params as IAddSheetDataValidationCommandParams;
      correctValidation(rule, { ...place, ranges: rule.ranges });
    } else if (id === UpdateSheetDataValidationSettingCommand.id) {
      const { setting, ruleId, ...place } = params as IUpdateSheetDataValidationSettingCommandParams;
      const stored = validations.getRuleById(place.unitId, place.subUnitId, ruleId);
      if (setting.formula1 === stored?.formula1 && setting.formula2 === stored?.formula2) return;
      correctValidation(setting, { ...place, ranges: stored?.ranges });
    }
  });

  function correctValidation(rule: IDataValidationRuleBase, place: Place): void {
    const correct = correctorFor(place);
    if (rule.formula1) rule.formula1 = correct(rule.formula1);
    if (rule.type === DataValidationType.LIST) {
      // The source of a list is the same for all cells, so its references become absolute.
      if (rule.formula1?.startsWith("=")) rule.formula1 = withFixedSource(rule.formula1);
    } else if (rule.formula2) rule.formula2 = correct(rule.formula2);
  }
  return inReverse([...disposers, brackets, () => corrections.dispose()]);
}
