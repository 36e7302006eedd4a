/** Simulates Excel's COM interface. All events are recorded, in particular the loss of unsaved work. */

export interface FakeWorkbook {
  readonly name: string;
  /** The folder of the file. A new workbook has none. In "gone", the file is missing. */
  readonly folder?: string;
  readonly saved?: boolean;
  readonly cells?: number;
  readonly readOnly?: boolean;
  readonly hasVBProject?: boolean;
  readonly isAddin?: boolean;
  /** Saving fails, or a macro cancels it without an error. */
  readonly refuses?: "loudly" | "silently";
}

export interface FakeExcelOptions {
  /** A dialog is open, so all calls are refused. */
  readonly isBusy?: boolean;
  /** A macro cancels the quit, or the process continues after it. */
  readonly afterQuit?: "stays" | "lingers";
}

export interface FakeDisk {
  readonly files: Map<string, number>;
  readonly events: string[];
  now: number;
}

class Workbook {
  readonly IsAddin: boolean;
  readonly ReadOnly: boolean;
  readonly HasVBProject: boolean;
  readonly Sheets: object;
  Name: string;
  Path: string;
  Saved: boolean;

  constructor(
    readonly disk: FakeDisk,
    readonly given: FakeWorkbook,
  ) {
    this.Name = given.name;
    this.Path = given.folder ?? "";
    this.Saved = given.saved ?? false;
    this.IsAddin = given.isAddin ?? false;
    this.ReadOnly = given.readOnly ?? false;
    this.HasVBProject = given.hasVBProject ?? false;
    this.Sheets = { Count: 1, Item: () => ({ Cells: given.cells ?? 0, Shapes: { Count: 0 } }) };
    if (given.folder && !/^(gone|http.*)$/.test(given.folder)) disk.files.set(this.FullName, 0);
  }

  get FullName(): string {
    return this.Path ? `${this.Path}\\${this.Name}` : this.Name;
  }

  /** Closing an empty workbook of ours is no loss, even if the task pane has changed it. */
  get isLost(): boolean {
    const isOnDisk = this.disk.files.has(this.FullName) || !this.Path || this.Path.startsWith("http");
    return !(this.Saved && isOnDisk) && !(this.Name.startsWith("Lumaro") && !this.given.cells);
  }

  Save(): void {
    if (this.given.refuses === "loudly") throw new Error("The disk is full");
    if (!this.given.refuses) this.#write("saved");
  }

  SaveAs(path: string, format: number): void {
    if (this.given.refuses) throw new Error("The disk is full");
    const at = path.lastIndexOf("\\");
    [this.Path, this.Name] = [path.slice(0, at), path.slice(at + 1)];
    this.#write(`format ${format}:`);
  }

  #write(how: string): void {
    this.disk.now += 1;
    this.disk.files.set(this.FullName, this.disk.now);
    this.disk.events.push(`${how} ${this.FullName}`);
    this.Saved = true;
  }
}

export class FakeExcel {
  readonly WorksheetFunction = { CountA: (cells: number) => cells };
  readonly #workbooks: Workbook[];
  DisplayAlerts = true;
  isRunning = true;
  #hasQuit = false;

  constructor(
    readonly id: number,
    readonly disk: FakeDisk,
    workbooks: readonly FakeWorkbook[],
    readonly options: FakeExcelOptions = {},
  ) {
    this.#workbooks = workbooks.map((given) => new Workbook(disk, given));
  }

  get Workbooks() {
    if (this.options.isBusy) throw new Error("Call was rejected by callee");
    return this.#hasQuit ? [] : this.#workbooks;
  }

  get hasPane(): boolean {
    return this.#workbooks.length > 0 && !this.#hasQuit;
  }

  Quit(): void {
    if (this.options.afterQuit === "stays") return;
    this.#end("quit");
    this.isRunning = this.options.afterQuit === "lingers";
  }

  kill(): void {
    this.#end("killed");
    this.isRunning = false;
  }

  #end(how: string): void {
    const lost = this.#hasQuit ? [] : this.#workbooks.filter(({ isLost }) => isLost).map(({ Name }) => Name);
    this.disk.events.push([how, this.id, ...lost.map((name) => `LOST ${name}`)].join(" "));
    this.#hasQuit = true;
  }
}
