import { type BaseFunction, FUNCTION_NAMES_FINANCIAL, type IFunctionService } from "@univerjs/engine-formula";
import { DAYS_FROM_1900, type FormulaTable, RESULTS_OF } from "../formulas/index.ts";
import { AREA_FUNCTIONS, followAllAreas, mendIndirect } from "./areas.ts";
import { takingSingleValues } from "./arguments.ts";
import { computeWithArrays } from "./array-constants.ts";
import { BYTE_FUNCTIONS } from "./byte-texts.ts";
import { CHARACTER_FUNCTIONS } from "./characters.ts";
import { speedUpConditional } from "./columns/conditional-functions.ts";
import { LOOKUP_FUNCTIONS, speedUpLookup } from "./columns/lookup-functions.ts";
import { RANK_FUNCTIONS, speedUpRank } from "./columns/rank-functions.ts";
import { speedUpTotal, TOTAL_FUNCTIONS } from "./columns/total-functions.ts";
import { compareAllKinds, mendComparison } from "./comparisons.ts";
import { dateFunctions } from "./dates.ts";
import { mendDistinct } from "./distinct-lines.ts";
import { keepEmptyTexts } from "./empty-texts.ts";
import { containFailures } from "./failures.ts";
import { findFilteredRows } from "./filtered-rows.ts";
import { Intersection } from "./intersection.ts";
import { JoinedList } from "./joined-list.ts";
import { refuseUnknownCells } from "./linked-workbooks.ts";
import {
  COUNTING_NUMBERS,
  COUNTING_TEXTS,
  JOINING_TRUTHS,
  mendAreas,
  mendChoice,
  mendConditions,
  mendDepreciation,
  mendExactSearch,
  mendFrequency,
  mendIf,
  mendMatchBackwards,
  mendNot,
  mendNumberCount,
  mendSearch,
  mendSelection,
  mendSort,
  mendSortColumns,
  mendSpread,
  mendTextCount,
  mendTrim,
  mendTruncation,
  mendTruths,
  SPREADS,
} from "./mended-functions.ts";
import { MISSING_FUNCTIONS } from "./missing-functions.ts";
import { createYuanFunction, mendAmount } from "./number-formats.ts";
import { computeWithWrittenNumbers, countingFrom } from "./numbers-in-texts.ts";
import { readSingleOperands } from "./operands.ts";
import { keepOwnRanges } from "./own-ranges.ts";
import { PATTERN_FUNCTIONS } from "./patterns.ts";
import { createRateExecutor } from "./rate.ts";
import { type Replacement, registerExecutors } from "./registry.ts";
import { compareCellsThemselves } from "./result-index.ts";
import { mendRounding, ROUNDING_FUNCTIONS, readNumbers } from "./rounding.ts";
import { computeBySeenDigits, mendCompared, SEEING_FUNCTIONS } from "./seen-digits.ts";
import { findSheetsByName } from "./sheet-names.ts";
import { SingleFunction } from "./single-function.ts";
import { SpilledArea } from "./spilled-area.ts";
import { findTables } from "./table-texts.ts";
import { LENGTHENING_FUNCTIONS } from "./text-lengths.ts";
import { searchInOrder } from "./text-order.ts";
import { shortenWholeColumns } from "./whole-columns.ts";
import { rememberByWholeKeys } from "./whole-keys.ts";
import { mendWildcards } from "./wildcards.ts";
import { readAsWritten } from "./written-formulas.ts";

/** Corrections of the engine's own functions. */
const MENDED_FUNCTIONS: readonly { readonly name: string; readonly mend: (own: BaseFunction) => BaseFunction }[] = [
  ...AREA_FUNCTIONS,
  ...BYTE_FUNCTIONS,
  ...LENGTHENING_FUNCTIONS,
  ...PATTERN_FUNCTIONS,
  ...ROUNDING_FUNCTIONS,
  ...SEEING_FUNCTIONS,
  ...TOTAL_FUNCTIONS.map((name) => ({ name, mend: (own: BaseFunction) => speedUpTotal(name, own) })),
  ...LOOKUP_FUNCTIONS.map((name) => ({ name, mend: (own: BaseFunction) => speedUpLookup(name, own) })),
  ...RANK_FUNCTIONS.map((name) => ({ name, mend: speedUpRank })),
  ...COUNTING_TEXTS.map((name) => ({ name, mend: mendTextCount })),
  ...COUNTING_NUMBERS.map((name) => ({ name, mend: mendNumberCount })),
  ...SPREADS.map((name) => ({ name, mend: mendSpread })),
  ...JOINING_TRUTHS.map((name) => ({ name, mend: mendTruths })),
  ...["ACOT", "ACOTH"].map((name) => ({ name, mend: readNumbers })),
  { name: "AREAS", mend: mendAreas },
  { name: "CHOOSE", mend: mendSelection },
  { name: "COMPARE", mend: mendComparison },
  { name: "DB", mend: mendDepreciation },
  { name: "DOLLAR", mend: mendAmount },
  { name: "FREQUENCY", mend: (own) => mendCompared(() => true)(mendFrequency(own)) },
  { name: "IF", mend: mendIf },
  { name: "IFS", mend: (own) => mendChoice(RESULTS_OF.IFS)(mendConditions(own)) },
  { name: "NOT", mend: mendNot },
  { name: "SEARCH", mend: mendSearch },
  { name: "SORT", mend: (own) => mendSortColumns(mendSort(own)) },
  { name: "SORTBY", mend: (own) => mendCompared((at) => at > 0)(mendSort(own)) },
  {
    name: "SWITCH",
    mend: (own) => mendChoice(RESULTS_OF.SWITCH)(mendCompared((...place) => !RESULTS_OF.SWITCH(...place))(own)),
  },
  { name: "TRIM", mend: mendTrim },
  { name: "TRUNC", mend: (own) => mendRounding(mendTruncation(own)) },
  { name: "UNIQUE", mend: mendDistinct },
  { name: "XMATCH", mend: (own) => mendMatchBackwards(mendExactSearch(2)(own)) },
];

/** Patches the engine's classes. Code that wraps their methods has to run after this. */
export function patchEngine(): void {
  containFailures();
  rememberByWholeKeys();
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
  mendWildcards();
  readSingleOperands();
}

/**
 * Registers all functions. `date1904` tells whether the computed workbook counts dates from 1904, and `tables` which
 * tables it has.
 */
export function registerFunctions(
  registry: IFunctionService,
  date1904: () => boolean,
  tables: () => readonly FormulaTable[] = () => [],
): () => void {
  patchEngine();
  const replacements: Replacement[] = [
    { name: FUNCTION_NAMES_FINANCIAL.RATE, make: createRateExecutor },
    { name: "SINGLE", make: () => new SingleFunction("SINGLE") },
    { name: "ANCHORARRAY", make: () => new SpilledArea("ANCHORARRAY") },
    { name: "INTERSECTION", make: () => new Intersection("INTERSECTION") },
    { name: "JOINEDLIST", make: () => new JoinedList("JOINEDLIST") },
    ...MISSING_FUNCTIONS,
    ...CHARACTER_FUNCTIONS,
    { name: "RMB", make: createYuanFunction },
    { name: "INDIRECT", make: (own) => own && findTables(mendIndirect(own), tables) },
    ...MENDED_FUNCTIONS.map(({ name, mend }) => ({ name, make: (own?: BaseFunction) => own && mend(own) })),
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
  const all = takingSingleValues(replacements).map(({ name, make }): Replacement => {
    const counting = (own: BaseFunction | undefined) => own && countingFrom(firstDay, own);
    return { name, make: (own) => counting(make(own)) };
  });
  return registerExecutors(registry, all);
}
