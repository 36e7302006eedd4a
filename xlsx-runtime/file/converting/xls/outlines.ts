/** Reads the outline of a freeform shape. */
import type { ShapePath } from "../../../book/index.ts";
import { SHORT_POINTS, type ShapeProperties } from "./office-art.ts";
import { Fields } from "./records.ts";

const PROPERTY = { left: 0x0140, top: 0x0141, right: 0x0142, bottom: 0x0143, points: 0x0145, steps: 0x0146 } as const;
const DEFAULT_SIZE = 21_600;
const CURVE = 3;

/** A list begins with the number of its items, the number for which it has space, and the size of an item. */
function listOf<Item>(bytes: Uint8Array | undefined, readItem: (fields: Fields, size: number) => Item): Item[] {
  if (!bytes) return [];
  const fields = new Fields(bytes);
  const count = fields.u16();
  const size = fields.skip(2).u16();
  return Array.from({ length: count }, () => readItem(fields, size));
}

export function outlineOf({ get, bytes }: ShapeProperties): ShapePath | undefined {
  const [left, top] = [get(PROPERTY.left) ?? 0, get(PROPERTY.top) ?? 0];
  const all = listOf(bytes(PROPERTY.points), (fields, size) =>
    size === SHORT_POINTS || size === 4
      ? { x: fields.i16() - left, y: fields.i16() - top }
      : { x: fields.i32() - left, y: fields.i32() - top },
  );
  if (all.length < 2) return undefined;
  const points = all.values();
  const take = (count: number) => Array.from({ length: count }, () => points.next().value).flatMap((one) => one ?? []);
  const steps: ShapePath["steps"][number][] = [];
  for (const step of listOf(bytes(PROPERTY.steps), (fields) => fields.u16())) {
    const [kind, count] = [step >>> 13, step & 0x1fff];
    if (kind === 0) steps.push(...take(count).map((point) => ({ kind: "lnTo" as const, points: [point] })));
    else if (kind === 1) {
      for (let curve = 0; curve < count; curve++) steps.push({ kind: "cubicBezTo", points: take(CURVE) });
    } else if (kind === 2) steps.push({ kind: "moveTo", points: take(1) });
    else if (kind === 3) steps.push({ kind: "close", points: [] });
  }
  // Without segments, the points are connected by lines.
  if (steps.length === 0)
    steps.push(
      ...all.map((point, at) => ({ kind: at === 0 ? ("moveTo" as const) : ("lnTo" as const), points: [point] })),
    );
  const isWhole = steps.every(
    ({ kind, points: own }) => own.length === { moveTo: 1, lnTo: 1, cubicBezTo: 3, close: 0 }[kind],
  );
  if (!isWhole || steps[0]?.kind !== "moveTo") return undefined;
  const [width, height] = [(get(PROPERTY.right) ?? DEFAULT_SIZE) - left, (get(PROPERTY.bottom) ?? DEFAULT_SIZE) - top];
  // Computed coordinates are stored as values far outside of the shape.
  const isPlain = all.every(({ x, y }) => Math.abs(x) <= width * 2 && Math.abs(y) <= height * 2);
  return isPlain && width > 0 && height > 0 ? { width, height, steps } : undefined;
}
