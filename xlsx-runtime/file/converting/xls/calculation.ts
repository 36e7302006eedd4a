/** How the workbook calculates. Each sheet says it again, before its rows. */

import { compact, unlessEmpty } from "../../../../shared/index.ts";
import type { CalcSettings } from "../../../book/index.ts";
import { BIFF, Fields, recordsFrom, unlessBroken } from "./records.ts";

const MODES = ["manual", undefined, "autoNoTable"] as const;

export function readCalculation(stream: Uint8Array, starts: readonly number[]): CalcSettings | undefined {
  const found = new Map<number, Fields>();
  for (const start of starts) {
    for (const { type, data } of recordsFrom(stream, start)) {
      if (type === BIFF.row) break;
      found.set(type, new Fields(data));
    }
  }
  return unlessBroken(() => {
    const iterates = found.get(BIFF.iterates)?.u16() === 1;
    return unlessEmpty({
      calcMode: MODES[found.get(BIFF.calculationMode)?.u16() ?? 1],
      ...(iterates &&
        compact({
          iterate: true,
          iterateCount: found.get(BIFF.iterationCount)?.u16(),
          iterateDelta: found.get(BIFF.iterationDelta)?.f64(),
        })),
      fullPrecision: found.get(BIFF.fullPrecision)?.u16() === 0 ? false : undefined,
    });
  });
}
