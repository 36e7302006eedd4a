/** The device context, for the records of EMF and WMF files. */
import { type ClipRegion, type CombineMode, clipShape, combineClipShape } from "../clip.ts";
import { chain, IDENTITY, type Matrix, scaling, translation } from "../matrix.ts";
import { type Outline, type Rect, rectangle } from "../outline.ts";
import type { Target } from "../target.ts";
import {
  BLACK,
  BLACK_PEN,
  type Brush,
  type Color,
  DEFAULT_FONT,
  type Font,
  type GdiObject,
  type Pen,
  WHITE,
  WHITE_BRUSH,
} from "./objects.ts";

export type Pair = readonly [x: number, y: number];

const MM_ISOTROPIC = 7;
export const MM_ANISOTROPIC = 8;
export const OPAQUE = 2;
/** The logical units of the map modes with a fixed one, in millimetres. Their y axis points up. */
const UNIT_MM: Readonly<Record<number, number>> = { 2: 0.1, 3: 0.01, 4: 0.254, 5: 0.0254, 6: 25.4 / 1440 };

/** Everything that is saved and restored. Its values are replaced and never changed, so a shallow copy is enough. */
export interface MetafileState {
  pen: Pen;
  brush: Brush;
  font: Font;
  textColor: Color;
  bkColor: Color;
  bkMode: number;
  rop2: number;
  polyFillMode: number;
  textAlign: number;
  arcsClockwise: boolean;
  /** The position in logical units. */
  position: Pair;
  mapMode: number;
  windowOrg: Pair;
  windowExt: Pair;
  viewportOrg: Pair;
  viewportExt: Pair;
  worldTransform: Matrix;
  clipRegion: ClipRegion;
  /** A clip that records cannot widen again. */
  metaRegion: ClipRegion;
}

export interface Device {
  readonly target: Target;
  /** Converts the pixels of the recording device to those of the canvas. */
  readonly deviceToCanvas: Matrix;
  readonly pixelsPerMm: Pair;
  readonly objects: Map<number, GdiObject>;
  readonly saved: MetafileState[];
  state: MetafileState;
  /** The last recorded path, in canvas pixels. */
  path: Outline[number][];
  /** Whether a path is being recorded. Shapes are then added to it instead of being drawn. */
  inPath: boolean;
}

export function createDevice(target: Target, deviceToCanvas: Matrix, pixelsPerMm: Pair): Device {
  const state: MetafileState = {
    pen: BLACK_PEN,
    brush: WHITE_BRUSH,
    font: DEFAULT_FONT,
    textColor: BLACK,
    bkColor: WHITE,
    bkMode: 1,
    rop2: 13,
    polyFillMode: 1,
    textAlign: 0,
    arcsClockwise: false,
    position: [0, 0],
    mapMode: 1,
    windowOrg: [0, 0],
    windowExt: [1, 1],
    viewportOrg: [0, 0],
    viewportExt: [1, 1],
    worldTransform: IDENTITY,
    clipRegion: undefined,
    metaRegion: undefined,
  };
  return { target, deviceToCanvas, pixelsPerMm, objects: new Map(), saved: [], state, path: [], inPath: false };
}

/** Device pixels for each unit of the window. */
export function pageScale({ state, pixelsPerMm }: Device): Pair {
  const { mapMode, windowExt, viewportExt } = state;
  const unit = UNIT_MM[mapMode];
  if (unit) return [unit * pixelsPerMm[0], -unit * pixelsPerMm[1]];
  const [x, y] = [viewportExt[0] / (windowExt[0] || 1), viewportExt[1] / (windowExt[1] || 1)];
  if (mapMode !== MM_ISOTROPIC) return mapMode === MM_ANISOTROPIC ? [x, y] : [1, 1];
  const least = Math.min(Math.abs(x), Math.abs(y));
  return [Math.sign(x) * least, Math.sign(y) * least];
}

export function logicalToCanvas(device: Device): Matrix {
  const { worldTransform, windowOrg, viewportOrg } = device.state;
  return chain(
    worldTransform,
    translation(-windowOrg[0], -windowOrg[1]),
    scaling(...pageScale(device)),
    translation(...viewportOrg),
    device.deviceToCanvas,
  );
}

export function clipOf({ state: { clipRegion, metaRegion } }: Device): ClipRegion {
  return metaRegion && clipRegion ? [...metaRegion, ...clipRegion] : (clipRegion ?? metaRegion);
}

export function clipByRect(device: Device, rect: Rect, mode: CombineMode): void {
  const shape = clipShape(logicalToCanvas(device), rectangle(rect));
  device.state.clipRegion = combineClipShape(device.state.clipRegion, shape, mode);
}

export function selectObject({ state }: Device, object: GdiObject | undefined): void {
  if (object?.kind === "pen") state.pen = object;
  else if (object?.kind === "brush") state.brush = object;
  else if (object?.kind === "font") state.font = object;
}

export function saveState({ saved, state }: Device): void {
  saved.push({ ...state });
}

/** A negative level counts back from the last saved state, a positive one up from the first. */
export function restoreState(device: Device, level: number): void {
  const index = level < 0 ? device.saved.length + level : level - 1;
  if (index >= 0) device.state = device.saved.splice(index)[0] ?? device.state;
}

/** Scales an extent. An axis whose denominator is 0 isn't changed. */
export function scaledExtent([x, y]: Pair, [xNum = 1, xDenom = 0, yNum = 1, yDenom = 0]: readonly number[]): Pair {
  return [xDenom ? Math.round((x * xNum) / xDenom) : x, yDenom ? Math.round((y * yNum) / yDenom) : y];
}
