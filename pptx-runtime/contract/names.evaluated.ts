/** The names and properties of the tables as plain data. A bridge script only needs and loads these. */
import { mapValues } from "../../shared/index.ts";
import { SLIDES_EVENT_WIRE_SCHEMA_V1 } from "./events.ts";
import type { MethodEntry, MethodTrait } from "./methods/entry.ts";
import { SLIDES_WIRE_SCHEMA_V1 } from "./methods/table.ts";

export const METHOD_TRAITS = mapValues<MethodEntry, readonly MethodTrait[]>(
  SLIDES_WIRE_SCHEMA_V1,
  ({ traits }) => traits,
);
export const EVENT_NAMES = Object.keys(SLIDES_EVENT_WIRE_SCHEMA_V1);
