/** A map that keeps its most recently used entries: reading or storing one makes it the newest. */
export class LruCache<Key, Value> {
  readonly #entries = new Map<Key, { readonly value: Value }>();
  /** Most lookups repeat the last key, and moving an entry takes much longer than finding it. */
  #newest: Key | undefined;

  constructor(readonly capacity: number) {}

  get size(): number {
    return this.#entries.size;
  }

  get(key: Key): Value | undefined {
    return this.#touch(key)?.value;
  }

  set(key: Key, value: Value): void {
    this.#entries.delete(key);
    this.#entries.set(key, { value });
    this.#newest = key;
    for (const oldest of this.#entries.keys()) {
      if (this.#entries.size <= this.capacity) break;
      this.#entries.delete(oldest);
    }
  }

  /** If `create` returns undefined, that is stored like any other value. */
  getOrCreate(key: Key, create: () => Value): Value {
    const known = this.#touch(key);
    if (known) return known.value;
    const value = create();
    this.set(key, value);
    return value;
  }

  delete(key: Key): void {
    this.#entries.delete(key);
  }

  clear(): void {
    this.#entries.clear();
  }

  /** The entries, the oldest first. This doesn't count as a use. */
  entries(): [Key, Value][] {
    return Array.from(this.#entries, ([key, { value }]) => [key, value]);
  }

  #touch(key: Key) {
    const entry = this.#entries.get(key);
    if (entry && key !== this.#newest) {
      this.#entries.delete(key);
      this.#entries.set(key, entry);
      this.#newest = key;
    }
    return entry;
  }
}
