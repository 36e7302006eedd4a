import { getOrCreate, LruCache } from "../../../shared/index.ts";
import type { Bitmap } from "../surface.ts";

/** Resizing a picture with soft edges makes a new bitmap at each step, so the old ones must go. */
const MAX_PER_SOURCE = 12;

const bySource = new WeakMap<Bitmap, LruCache<string, Bitmap>>();

/** Pixel work is done once for a source and a recipe; its result lives no longer than the source. */
export function derivedBitmap(source: Bitmap, recipe: readonly unknown[], derive: () => Bitmap): Bitmap {
  return getOrCreate(bySource, source, () => new LruCache(MAX_PER_SOURCE)).getOrCreate(JSON.stringify(recipe), derive);
}
