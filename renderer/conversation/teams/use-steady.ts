import { useState } from "react";
import { shareStructure } from "./share-structure.ts";

/** Keeps the objects of the previous render for all parts of a value that are still equal. */
export function useSteady<Value>(value: Value): Value {
  const [steady, setSteady] = useState(value);
  const next = shareStructure(steady, value);
  if (next !== steady) setSteady(next);
  return next;
}
