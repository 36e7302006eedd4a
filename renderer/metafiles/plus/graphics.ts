/** The state for EMF+ records. Only the canvas is shared with the classic records. */
import { type ClipRegion, combineClipRegions } from "../clip.ts";
import { chain, type Matrix, scaling } from "../matrix.ts";
import type { Reader } from "../reader.ts";
import type { Target } from "../target.ts";
import type { PlusObject } from "./objects.ts";

export interface PlusState {
  readonly world: Matrix;
  /** Device pixels for each unit of the page. */
  readonly pageScale: number;
  readonly clip: ClipRegion;
  /** The saved state of an open container: the transformation from its page to the canvas, and its clip. */
  readonly outer: Matrix;
  readonly outerClip: ClipRegion;
}

export interface Graphics {
  readonly target: Target;
  readonly objects: Map<number, PlusObject>;
  readonly saved: Map<number, PlusState>;
  state: PlusState;
  dpi: number;
  /** Whether the EMF+ records draw the picture. The classic records then only change their state. */
  hasTheCanvas: boolean;
  /** The parts read so far of an object that extends over several records. */
  pieces: Uint8Array[];
}

export type PlusSteps = Readonly<Record<number, (graphics: Graphics, data: Reader, flags: number) => unknown>>;

/** Points, inches, document units and millimetres. All other units are pixels. */
const UNITS_PER_INCH: Readonly<Record<number, number>> = { 3: 72, 4: 1, 5: 300, 6: 25.4 };

export function pixelsPerUnit({ dpi }: Graphics, unit: number): number {
  return dpi / (UNITS_PER_INCH[unit] ?? dpi);
}

export function worldToCanvas({ state }: Graphics): Matrix {
  return chain(state.world, scaling(state.pageScale), state.outer);
}

export function clipOf({ state }: Graphics): ClipRegion {
  return state.outerClip ? combineClipRegions(state.outerClip, state.clip, "intersect") : state.clip;
}

export function objectAt<Kind extends PlusObject["kind"]>({ objects }: Graphics, id: number, kind: Kind) {
  const isOfKind = (object: PlusObject): object is Extract<PlusObject, { kind: Kind }> => object.kind === kind;
  const object = objects.get(id & 0xff);
  return object && isOfKind(object) ? object : undefined;
}
