/** Beyond this many replaced parts a clone is no longer cheap, and the map takes a base of its own. */
const MAX_REPLACED = 32;

/**
 * Part paths to bytes, in insertion order like a `Map`. Every step of undo history holds a clone, so clones share
 * one base map and keep only the parts they replaced; adding or removing a part copies the base first.
 */
export class PartMap implements Iterable<[string, Uint8Array]> {
  #base: Map<string, Uint8Array>;
  #baseIsShared = false;
  #replaced = new Map<string, Uint8Array>();

  constructor(parts: Iterable<readonly [string, Uint8Array]> = []) {
    this.#base = new Map(parts);
  }

  get size(): number {
    return this.#base.size;
  }

  has(path: string): boolean {
    return this.#base.has(path);
  }

  get(path: string): Uint8Array | undefined {
    return this.#replaced.get(path) ?? this.#base.get(path);
  }

  /** A replaced part keeps its place; a new one goes to the end. */
  set(path: string, bytes: Uint8Array): void {
    if (this.#baseIsShared && this.#base.has(path) && this.#replaced.size < MAX_REPLACED)
      this.#replaced.set(path, bytes);
    else this.#ownBase().set(path, bytes);
  }

  delete(path: string): boolean {
    return this.#base.has(path) && this.#ownBase().delete(path);
  }

  keys(): IterableIterator<string> {
    return this.#base.keys();
  }

  *values(): IterableIterator<Uint8Array> {
    for (const [, bytes] of this) yield bytes;
  }

  *[Symbol.iterator](): IterableIterator<[string, Uint8Array]> {
    for (const path of this.#base.keys()) {
      const bytes = this.get(path);
      if (bytes) yield [path, bytes];
    }
  }

  clone(): PartMap {
    const copy = new PartMap();
    copy.resetTo(this);
    return copy;
  }

  /** Becomes a clone of `source`, for everyone who holds this map. */
  resetTo(source: PartMap): void {
    this.#base = source.#base;
    this.#replaced = new Map(source.#replaced);
    this.#baseIsShared = true;
    source.#baseIsShared = true;
  }

  /** The paths added, removed or bound to other bytes since `earlier`; immediate between clones that share a base. */
  changedSince(earlier: PartMap): string[] {
    const related = this.#base === earlier.#base;
    const paths = related
      ? [...this.#replaced.keys(), ...earlier.#replaced.keys()]
      : [...this.keys(), ...earlier.keys()];
    return [...new Set(paths)].filter((path) => this.get(path) !== earlier.get(path));
  }

  #ownBase(): Map<string, Uint8Array> {
    if (this.#baseIsShared) {
      this.#base = new Map(this);
      this.#replaced = new Map();
      this.#baseIsShared = false;
    }
    return this.#base;
  }
}
