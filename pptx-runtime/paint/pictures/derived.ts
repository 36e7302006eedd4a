import { getOrCreate, LruCache } from "../../../shared/index.ts";
import type { Bitmap } from "../surface.ts";

/**
 * The maximum number of bitmaps for a picture. Each step of resizing one with soft edges creates another, so old ones
 * are dropped.
 */
const MAX_PER_SOURCE = 12;

const bySource = new WeakMap<Bitmap, LruCache<string, Bitmap>>();

/** A bitmap that is computed from a source. It is computed once for each recipe, and kept as long as the source. */
export function derivedBitmap(source: Bitmap, recipe: readonly unknown[], derive: () => Bitmap): Bitmap {
  return getOrCreate(bySource, source, () => new LruCache(MAX_PER_SOURCE)).getOrCreate(JSON.stringify(recipe), derive);
}
