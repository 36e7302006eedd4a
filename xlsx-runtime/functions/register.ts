import { type BaseFunction, FUNCTION_NAMES_FINANCIAL, type IFunctionService } from "@univerjs/engine-formula";
import { DAYS_FROM_1900, type FormulaTable, RESULTS_OF } from "../formulas/index.ts";
import { AREA_FUNCTIONS, correctIndirect, followAllAreas } from "./areas.ts";
import { takingSingleValues } from "./arguments.ts";
import { computeWithArrays } from "./array-constants.ts";
import { BYTE_FUNCTIONS } from "./byte-texts.ts";
import { CHARACTER_FUNCTIONS } from "./characters.ts";
import { speedUpConditional } from "./columns/conditional-functions.ts";
import { LOOKUP_FUNCTIONS, speedUpLookup } from "./columns/lookup-functions.ts";
import { RANK_FUNCTIONS, speedUpRank } from "./columns/rank-functions.ts";
import { speedUpTotal, TOTAL_FUNCTIONS } from "./columns/total-functions.ts";
import { compareAllKinds, correctComparison } from "./comparisons.ts";
import {
  COUNTING_NUMBERS,
  COUNTING_TEXTS,
  correctAreas,
  correctChoice,
  correctConditions,
  correctDepreciation,
  correctExactSearch,
  correctFrequency,
  correctIf,
  correctMatchBackwards,
  correctNot,
  correctNumberCount,
  correctProper,
  correctSearch,
  correctSelection,
  correctSort,
  correctSortColumns,
  correctSpread,
  correctTextCount,
  correctTrim,
  correctTruncation,
  correctTruths,
  correctUpper,
  JOINING_TRUTHS,
  SPREADS,
} from "./corrected-functions.ts";
import { dateFunctions } from "./dates.ts";
import { correctDistinct } from "./distinct-lines.ts";
import { keepEmptyTexts } from "./empty-texts.ts";
import { containFailures } from "./failures.ts";
import { findFilteredRows } from "./filtered-rows.ts";
import { keepFullCacheKeys } from "./full-cache-keys.ts";
import { Intersection } from "./intersection.ts";
import { JoinedList } from "./joined-list.ts";
import { refuseUnknownCells } from "./linked-workbooks.ts";
import { MISSING_FUNCTIONS } from "./missing-functions.ts";
import { correctAmount, createYuanFunction } from "./number-formats.ts";
import { computeWithWrittenNumbers, countingFrom } from "./numbers-in-texts.ts";
import { FunctionsOnDemand } from "./on-demand.ts";
import { readSingleOperands } from "./operands.ts";
import { keepOwnRanges } from "./own-ranges.ts";
import { PATTERN_FUNCTIONS } from "./patterns.ts";
import { createRateExecutor } from "./rate.ts";
import { type Replacement, registerExecutors } from "./registry.ts";
import { compareCellsThemselves } from "./result-index.ts";
import { correctRounding, ROUNDING_FUNCTIONS, readNumbers } from "./rounding.ts";
import { computeBySeenDigits, correctCompared, SEEING_FUNCTIONS } from "./seen-digits.ts";
import { findSheetsByName } from "./sheet-names.ts";
import { SingleFunction } from "./single-function.ts";
import { SpilledArea } from "./spilled-area.ts";
import { findTables } from "./table-texts.ts";
import { LENGTHENING_FUNCTIONS } from "./text-lengths.ts";
import { searchInOrder } from "./text-order.ts";
import { shortenWholeColumns } from "./whole-columns.ts";
import { correctWildcards } from "./wildcards.ts";
import { readAsWritten } from "./written-formulas.ts";

/** Corrections of the engine's own functions. */
const CORRECTED_FUNCTIONS: readonly { readonly name: string; readonly correct: (own: BaseFunction) => BaseFunction }[] =
  [
    ...AREA_FUNCTIONS,
    ...BYTE_FUNCTIONS,
    ...LENGTHENING_FUNCTIONS,
    ...PATTERN_FUNCTIONS,
    ...ROUNDING_FUNCTIONS,
    ...SEEING_FUNCTIONS,
    ...TOTAL_FUNCTIONS.map((name) => ({ name, correct: (own: BaseFunction) => speedUpTotal(name, own) })),
    ...LOOKUP_FUNCTIONS.map((name) => ({ name, correct: (own: BaseFunction) => speedUpLookup(name, own) })),
    ...RANK_FUNCTIONS.map((name) => ({ name, correct: speedUpRank })),
    ...COUNTING_TEXTS.map((name) => ({ name, correct: correctTextCount })),
    ...COUNTING_NUMBERS.map((name) => ({ name, correct: correctNumberCount })),
    ...SPREADS.map((name) => ({ name, correct: correctSpread })),
    ...JOINING_TRUTHS.map((name) => ({ name, correct: correctTruths })),
    ...["ACOT", "ACOTH"].map((name) => ({ name, correct: readNumbers })),
    { name: "AREAS", correct: correctAreas },
    { name: "CHOOSE", correct: correctSelection },
    { name: "COMPARE", correct: correctComparison },
    { name: "DB", correct: correctDepreciation },
    { name: "DOLLAR", correct: correctAmount },
    { name: "FREQUENCY", correct: (own) => correctCompared(() => true)(correctFrequency(own)) },
    { name: "IF", correct: correctIf },
    { name: "IFS", correct: (own) => correctChoice(RESULTS_OF.IFS)(correctConditions(own)) },
    { name: "NOT", correct: correctNot },
    { name: "PROPER", correct: correctProper },
    { name: "SEARCH", correct: correctSearch },
    { name: "SORT", correct: (own) => correctSortColumns(correctSort(own)) },
    { name: "SORTBY", correct: (own) => correctCompared((at) => at > 0)(correctSort(own)) },
    {
      name: "SWITCH",
      correct: (own) =>
        correctChoice(RESULTS_OF.SWITCH)(correctCompared((...place) => !RESULTS_OF.SWITCH(...place))(own)),
    },
    { name: "TRIM", correct: correctTrim },
    { name: "TRUNC", correct: (own) => correctRounding(correctTruncation(own)) },
    { name: "UNIQUE", correct: correctDistinct },
    { name: "UPPER", correct: correctUpper },
    { name: "XMATCH", correct: (own) => correctMatchBackwards(correctExactSearch(2)(own)) },
  ];

/** Patches the engine's classes. Code that wraps their methods has to run after this. */
export function patchEngine(): void {
  containFailures();
  keepFullCacheKeys();
  computeWithArrays();
  readAsWritten();
  searchInOrder();
  compareCellsThemselves();
  compareAllKinds();
  computeBySeenDigits();
  findSheetsByName();
  keepOwnRanges();
  followAllAreas();
  keepEmptyTexts();
  findFilteredRows();
  computeWithWrittenNumbers();
  shortenWholeColumns();
  refuseUnknownCells();
  correctWildcards();
  readSingleOperands();
}

/**
 * All functions that differ from the engine's own. `date1904` tells whether the computed workbook counts dates from
 * 1904, and `tables` which tables it has.
 */
function replacementsFor(date1904: () => boolean, tables: () => readonly FormulaTable[]): Replacement[] {
  const replacements: Replacement[] = [
    { name: FUNCTION_NAMES_FINANCIAL.RATE, make: createRateExecutor },
    { name: "SINGLE", make: () => new SingleFunction("SINGLE") },
    { name: "ANCHORARRAY", make: () => new SpilledArea("ANCHORARRAY") },
    { name: "INTERSECTION", make: () => new Intersection("INTERSECTION") },
    { name: "JOINEDLIST", make: () => new JoinedList("JOINEDLIST") },
    ...MISSING_FUNCTIONS,
    ...CHARACTER_FUNCTIONS,
    { name: "RMB", make: createYuanFunction },
    { name: "INDIRECT", make: (own) => own && findTables(correctIndirect(own), tables) },
    ...CORRECTED_FUNCTIONS.map(({ name, correct }) => ({ name, make: (own?: BaseFunction) => own && correct(own) })),
    // Each name can be registered only once. So the conversion of dates is combined with the other replacements of the
    // function.
    ...dateFunctions(date1904).map((one) => ({
      ...one,
      make(own?: BaseFunction) {
        const made = one.make(own);
        return made && speedUpConditional(one.name, made);
      },
    })),
  ];
  const firstDay = () => (date1904() ? DAYS_FROM_1900 : 0);
  return takingSingleValues(replacements).map(({ name, make }): Replacement => {
    const counting = (own: BaseFunction | undefined) => own && countingFrom(firstDay, own);
    return { name, make: (own) => counting(make(own)) };
  });
}

/** Registers the functions for a workbook that can change. */
export function registerFunctions(
  registry: IFunctionService,
  date1904: () => boolean,
  tables: () => readonly FormulaTable[] = () => [],
): () => void {
  patchEngine();
  return registerExecutors(registry, replacementsFor(date1904, tables));
}

/** The functions for a workbook that stays as it is. */
export function functionsFor(date1904: boolean, tables: readonly FormulaTable[]): IFunctionService {
  patchEngine();
  return new FunctionsOnDemand(
    replacementsFor(
      () => date1904,
      () => tables,
    ),
  );
}
