import { FUNCTION_NAMES_FINANCIAL, type IFunctionService } from "@univerjs/engine-formula";
import { dateFunctions } from "./dates.ts";
import { mendChoice, mendSearch, mendSort } from "./mended-functions.ts";
import { createRateExecutor } from "./rate.ts";
import { registerExecutors } from "./registry.ts";
import { SingleFunction } from "./single-function.ts";

/** `date1904` tells whether the workbook that is computed counts its days from 1904. */
export function registerFunctions(registry: IFunctionService, date1904: () => boolean): () => void {
  return registerExecutors(registry, [
    { name: FUNCTION_NAMES_FINANCIAL.RATE, make: createRateExecutor },
    { name: "SINGLE", make: () => new SingleFunction("SINGLE") },
    { name: "SEARCH", make: (own) => own && mendSearch(own) },
    { name: "SORT", make: (own) => own && mendSort(own) },
    { name: "IFS", make: (own) => own && mendChoice((at) => at % 2 === 1)(own) },
    {
      name: "SWITCH",
      make: (own) => own && mendChoice((at, count) => at > 0 && (at % 2 === 0 || at === count - 1))(own),
    },
    ...dateFunctions(date1904),
  ]);
}
