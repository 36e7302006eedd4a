import { type BaseFunction, FUNCTION_NAMES_FINANCIAL, type IFunctionService } from "@univerjs/engine-formula";
import { dateFunctions } from "./dates.ts";
import { mendChoice, mendSearch, mendSort } from "./mended-functions.ts";
import { createRateExecutor } from "./rate.ts";
import { registerExecutors } from "./registry.ts";
import { hastenResultIndex } from "./result-index.ts";
import { createCountIf } from "./running-counts.ts";
import { createSum } from "./running-totals.ts";
import { SingleFunction } from "./single-function.ts";

/** `date1904` tells whether the workbook that is computed counts its days from 1904. */
export function registerFunctions(registry: IFunctionService, date1904: () => boolean): () => void {
  hastenResultIndex();
  return registerExecutors(registry, [
    { name: FUNCTION_NAMES_FINANCIAL.RATE, make: createRateExecutor },
    { name: "SINGLE", make: () => new SingleFunction("SINGLE") },
    { name: "SUM", make: (own) => own && createSum(own) },
    { name: "SEARCH", make: (own) => own && mendSearch(own) },
    { name: "SORT", make: (own) => own && mendSort(own) },
    { name: "IFS", make: (own) => own && mendChoice((at) => at % 2 === 1)(own) },
    {
      name: "SWITCH",
      make: (own) => own && mendChoice((at, count) => at > 0 && (at % 2 === 0 || at === count - 1))(own),
    },
    // One name has one place, and this one reads the dates in its criteria first.
    ...dateFunctions(date1904).map((one) =>
      one.name === "COUNTIF" ? { ...one, make: (own?: BaseFunction) => one.make(own && createCountIf(own)) } : one,
    ),
  ]);
}
