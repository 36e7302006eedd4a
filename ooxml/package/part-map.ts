const PARTS_PER_PAGE = 32;

type Part = readonly [path: string, bytes: Uint8Array];
/** A removed part leaves a gap. */
type Page = readonly (Part | undefined)[];

/**
 * Part paths to bytes, in insertion order like a `Map`. Every step of undo history holds a clone, so the parts stand
 * on pages that are never written into: clones share them, and a change copies the one page that it is on.
 */
export class PartMap implements Iterable<Part> {
  #pages: readonly Page[] = [];
  /** Every position at which this map or one of its clones has had a path. The pages say which of them holds here. */
  #positions = new Map<string, number[]>();
  #size = 0;

  constructor(parts: Iterable<Part> = []) {
    for (const [path, bytes] of parts) this.set(path, bytes);
  }

  get size(): number {
    return this.#size;
  }

  has(path: string): boolean {
    return this.#positionOf(path) !== undefined;
  }

  get(path: string): Uint8Array | undefined {
    const position = this.#positionOf(path);
    return position === undefined ? undefined : this.#at(position)?.[1];
  }

  /** A replaced part keeps its place; a new one goes to the end. */
  set(path: string, bytes: Uint8Array): void {
    this.#put(this.#positionOf(path) ?? this.#newPosition(path), [path, bytes]);
  }

  delete(path: string): boolean {
    const position = this.#positionOf(path);
    if (position === undefined) return false;
    this.#put(position, undefined);
    this.#size--;
    return true;
  }

  *keys(): IterableIterator<string> {
    for (const [path] of this) yield path;
  }

  *values(): IterableIterator<Uint8Array> {
    for (const [, bytes] of this) yield bytes;
  }

  /** Changes that are made on the way are not seen. */
  *[Symbol.iterator](): IterableIterator<Part> {
    for (const page of this.#pages) for (const part of page) if (part) yield part;
  }

  clone(): PartMap {
    const copy = new PartMap();
    copy.resetTo(this);
    return copy;
  }

  /** Becomes a clone of `source`, for everyone who holds this map. */
  resetTo(source: PartMap): void {
    this.#pages = source.#pages;
    this.#positions = source.#positions;
    this.#size = source.#size;
  }

  /** The paths added, removed or bound to other bytes since `earlier`. What the two share is not looked into. */
  changedSince(earlier: PartMap): string[] {
    const paths = new Set([...this.#pathsNotSharedWith(earlier), ...earlier.#pathsNotSharedWith(this)]);
    return [...paths].filter((path) => this.get(path) !== earlier.get(path));
  }

  *#pathsNotSharedWith(other: PartMap): IterableIterator<string> {
    for (const [number, page] of this.#pages.entries()) {
      const theirs = other.#pages[number];
      if (page === theirs) continue;
      for (const [line, part] of page.entries()) if (part && part !== theirs?.[line]) yield part[0];
    }
  }

  #positionOf(path: string): number | undefined {
    return this.#positions.get(path)?.findLast((position) => this.#at(position)?.[0] === path);
  }

  #newPosition(path: string): number {
    const end = Math.max(0, this.#pages.length - 1) * PARTS_PER_PAGE + (this.#pages.at(-1)?.length ?? 0);
    const known = this.#positions.get(path) ?? [];
    if (!known.includes(end)) this.#positions.set(path, known.concat(end));
    this.#size++;
    return end;
  }

  #at(position: number): Part | undefined {
    return this.#pages[Math.floor(position / PARTS_PER_PAGE)]?.[position % PARTS_PER_PAGE];
  }

  #put(position: number, part: Part | undefined): void {
    const number = Math.floor(position / PARTS_PER_PAGE);
    const page = this.#pages[number] ?? [];
    this.#pages = this.#pages.toSpliced(number, 1, page.toSpliced(position % PARTS_PER_PAGE, 1, part));
  }
}
