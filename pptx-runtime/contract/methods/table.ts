/** The table of all public methods. Service, router, bridge and page use its names, types and lists. */
import type { z } from "zod";
import { accepts } from "../accepts.ts";
import { AI } from "./ai.ts";
import { CLIPBOARD } from "./clipboard.ts";
import { DECK_EDITS } from "./deck-edits.ts";
import { DESKTOP } from "./desktop.ts";
import { ELEMENT_EDITS } from "./element-edits.ts";
import type { MethodTrait } from "./entry.ts";
import { FILES } from "./files.ts";
import { HISTORY } from "./history.ts";
import { MASTERS } from "./masters.ts";
import { PICTURE_EDITS } from "./picture-edits.ts";
import { QUERIES } from "./queries.ts";
import { TABLE_AND_CHART_EDITS } from "./table-and-chart-edits.ts";

export const SLIDES_WIRE_SCHEMA_V1 = {
  ...QUERIES,
  ...ELEMENT_EDITS,
  ...PICTURE_EDITS,
  ...TABLE_AND_CHART_EDITS,
  ...DECK_EDITS,
  ...HISTORY,
  ...MASTERS,
  ...CLIPBOARD,
  ...FILES,
  ...DESKTOP,
  ...AI,
};

type Table = typeof SLIDES_WIRE_SCHEMA_V1;

export type SlidesMethod = keyof Table;
export type SlidesArgs<Method extends SlidesMethod> = Extract<z.output<Table[Method]["request"]>, unknown[]>;
/** The type of the first argument, which is the only one for most edits. */
export type SlidesArg<Method extends SlidesMethod> = SlidesArgs<Method>[0];
export type SlidesResult<Method extends SlidesMethod> = z.output<Table[Method]["response"]>;

export type MethodWith<Trait extends MethodTrait> = {
  [Method in SlidesMethod]: Trait extends Table[Method]["traits"][number] ? Method : never;
}[SlidesMethod];

/** The methods as the page calls them. Errors have a `code`. */
export type SlidesApi = {
  [Method in SlidesMethod]: (
    ...args: SlidesArgs<Method>
  ) => Method extends MethodWith<"oneWay"> ? void : Promise<SlidesResult<Method>>;
};

function isSlidesMethod(name: string): name is SlidesMethod {
  return Object.hasOwn(SLIDES_WIRE_SCHEMA_V1, name);
}

/** Parses arguments. Undefined if they aren't valid for the method. */
export function parseSlidesWireRequest<Method extends SlidesMethod>(
  method: Method,
  args: unknown,
): SlidesArgs<Method> | undefined;
export function parseSlidesWireRequest(method: string, args: unknown): unknown[] | undefined;
export function parseSlidesWireRequest(method: string, args: unknown): unknown[] | undefined {
  return isSlidesMethod(method) && accepts(SLIDES_WIRE_SCHEMA_V1[method].request, args) ? args : undefined;
}

export function isSlidesWireResponse<Method extends SlidesMethod>(
  method: Method,
  value: unknown,
): value is SlidesResult<Method>;
export function isSlidesWireResponse(method: string, value: unknown): boolean;
export function isSlidesWireResponse(method: string, value: unknown): boolean {
  return isSlidesMethod(method) && accepts(SLIDES_WIRE_SCHEMA_V1[method].response, value);
}
