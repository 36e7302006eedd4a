const PARTS_PER_PAGE = 32;

type Part = readonly [path: string, bytes: Uint8Array];
/** Removed parts leave an empty entry. */
type Page = readonly (Part | undefined)[];

/**
 * A map from part paths to bytes, in the order of insertion. Each step of the undo history has a clone. So the entries
 * are stored in pages that are never changed: clones share them, and a change only copies its own page.
 */
export class PartMap implements Iterable<Part> {
  #pages: readonly Page[] = [];
  /** The positions of all paths in this map and its clones. The pages say which of them are used in this map. */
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

  /** A replaced part keeps its position, and a new one is added at the end. */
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

  /** Changes during the iteration have no effect on it. */
  *[Symbol.iterator](): IterableIterator<Part> {
    for (const page of this.#pages) for (const part of page) if (part) yield part;
  }

  clone(): PartMap {
    const copy = new PartMap();
    copy.resetTo(this);
    return copy;
  }

  /** Turns this map into a clone of `source`, without changing its identity. */
  resetTo(source: PartMap): void {
    this.#pages = source.#pages;
    this.#positions = source.#positions;
    this.#size = source.#size;
  }

  /** The paths that were added, removed or changed since `earlier`. Shared pages are skipped. */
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
