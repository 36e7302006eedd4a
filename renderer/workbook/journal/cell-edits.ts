import type { CellKey, JournalCell } from "./edit-journal.ts";

let latest = 0;

/** What was changed in a sheet's cells. There can be millions, so whether they are still the same is known without a look. */
export class CellEdits extends Map<CellKey, JournalCell> {
  /** Another one after each change, and never that of other edits. */
  revision = ++latest;

  override set(key: CellKey, cell: JournalCell): this {
    this.revision = ++latest;
    return super.set(key, cell);
  }

  override delete(key: CellKey): boolean {
    this.revision = ++latest;
    return super.delete(key);
  }

  override clear(): void {
    this.revision = ++latest;
    super.clear();
  }
}
