import { LruCache } from "../../../shared/index.ts";

interface WeakReference<Value> {
  deref(): Value | undefined;
}

/** Shares values among their holders without being one: a value lives as long as someone else keeps it. */
export class WeakResourceCache<Value extends object> {
  readonly #entries: LruCache<string, WeakReference<Value>>;

  /** `maxEntries` bounds the entries, alive or not. */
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

  /** When `create` throws, nothing is stored. */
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
