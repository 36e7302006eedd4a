import { useState } from "react";
import { shareStructure } from "./share-structure.ts";

/** What was worked out now, in which all that equals the last drawing's is the same object. */
export function useSteady<Value>(value: Value): Value {
  const [steady, setSteady] = useState(value);
  const next = shareStructure(steady, value);
  if (next !== steady) setSteady(next);
  return next;
}
