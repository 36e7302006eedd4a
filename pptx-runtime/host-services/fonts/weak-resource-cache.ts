import { LruCache } from "../../../shared/index.ts";

interface WeakReference<Value> {
  deref(): Value | undefined;
}

/** A cache whose values are only kept as long as something else refers to them. */
export class WeakResourceCache<Value extends object> {
  readonly #entries: LruCache<string, WeakReference<Value>>;

  /** `maxEntries` limits the number of entries, whether or not their values still exist. */
  constructor(
    maxEntries = 128,
    private readonly makeReference: (value: Value) => WeakReference<Value> = (value) => new WeakRef(value),
  ) {
    if (!Number.isSafeInteger(maxEntries) || maxEntries < 1) throw new RangeError("Invalid resource cache capacity");
    this.#entries = new LruCache(maxEntries);
  }

  get size(): number {
    return this.#entries.size;
  }

  /** Returns a value, and creates it if necessary. If `create` throws, nothing is stored. */
  getOrCreate(key: string, create: () => Value): Value {
    const alive = this.#entries.get(key)?.deref();
    if (alive) return alive;
    const value = create();
    for (const [other, reference] of this.#entries.entries()) {
      if (!reference.deref()) this.#entries.delete(other);
    }
    this.#entries.set(key, this.makeReference(value));
    return value;
  }
}
