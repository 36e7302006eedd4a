import { compact } from "../../../shared/index.ts";
import type { CellFont } from "./style.ts";
import type { VbaProject } from "./vba-project.ts";
import { Worksheet, type WorksheetOptions } from "./worksheet.ts";

export interface DefinedName {
  readonly name: string;
  readonly ref: string;
  /** The sheet to which it belongs. */
  readonly scope?: string;
  readonly comment?: string;
  readonly hidden?: boolean;
}

export interface Connection {
  readonly id: number;
  readonly name: string;
  readonly type: string;
  readonly description?: string;
  readonly refreshOnLoad?: boolean;
  readonly background?: boolean;
  readonly saveData?: boolean;
  readonly keepAlive?: boolean;
  readonly interval?: number;
  readonly connectionString?: string;
  readonly command?: string;
  readonly commandType?: string;
  readonly _rawXml?: string;
}

export interface CalcSettings {
  readonly calcMode?: "auto" | "manual" | "autoNoTable";
  readonly fullCalcOnLoad?: boolean;
  readonly iterate?: boolean;
  readonly iterateCount?: number;
  readonly iterateDelta?: number;
  readonly fullPrecision?: boolean;
  readonly calcOnSave?: boolean;
  readonly concurrentCalc?: boolean;
}

interface BookProperties {
  readonly title?: string;
  readonly author?: string;
  readonly subject?: string;
  readonly description?: string;
  readonly keywords?: string;
  readonly company?: string;
  readonly lastModifiedBy?: string;
  readonly created?: Date;
  readonly category?: string;
  readonly status?: string;
}

export interface CoreProperties {
  readonly title?: string;
  readonly subject?: string;
  readonly creator?: string;
  readonly keywords?: string;
  readonly description?: string;
  readonly lastModifiedBy?: string;
  readonly revision?: string;
  readonly created?: Date;
  readonly modified?: Date;
  readonly category?: string;
  readonly contentStatus?: string;
  readonly language?: string;
  readonly identifier?: string;
  readonly version?: string;
}

export type CustomPropertyValue =
  | { readonly type: "string" | "error"; readonly value: string }
  | { readonly type: "int" | "decimal" | "r8"; readonly value: number }
  | { readonly type: "i8"; readonly value: bigint }
  | { readonly type: "bool"; readonly value: boolean }
  | { readonly type: "date"; readonly value: Date };

export interface CustomProperty {
  readonly name: string;
  readonly value: CustomPropertyValue;
}

const KINDS = [
  ["Worksheets", (sheet: Worksheet) => !sheet._isChartSheet && !sheet._isDialogSheet],
  ["Charts", (sheet: Worksheet) => sheet._isChartSheet],
  ["Dialogs", (sheet: Worksheet) => sheet._isDialogSheet],
] as const;

export class Workbook {
  readonly sheets: Worksheet[] = [];
  readonly namedRanges: DefinedName[] = [];
  readonly connections: Connection[] = [];
  /** The older, flat record. What `coreProperties` and `extendedProperties` say wins over it. */
  properties: BookProperties = {};
  coreProperties: CoreProperties = {};
  extendedProperties: { readonly company?: string } = {};
  customProperties: readonly CustomProperty[] = [];
  /** Keeps people from adding, removing and moving sheets. */
  structureLock?: { readonly passwordHash?: string };
  /** The font of cells without an own font. The unit of column widths is the width of its digits. */
  defaultFont?: CellFont;
  /** A theme's part, for colours that name it. */
  themeXml?: string;
  isTemplate = false;
  /** Days are counted from 1904 rather than from 1900. */
  date1904 = false;
  calcSettings?: CalcSettings;
  vbaProject?: VbaProject;
  /** The name of the workbook's own module in its macros. */
  codeName?: string;
  _activeTabIndex = 0;

  getSheetNames(): string[] {
    return this.sheets.map(({ name }) => name);
  }

  getSheet(name: string): Worksheet | undefined {
    return this.sheets.find((sheet) => sheet.name === name);
  }

  /** A name that is taken gets a number behind it, since two sheets of one name make a file that programs refuse. */
  addSheet(name: string, options?: Omit<WorksheetOptions, "name">): Worksheet {
    const taken = new Set(this.sheets.map((sheet) => sheet.name.toLowerCase()));
    let free = name;
    for (let number = 2; taken.has(free.toLowerCase()); number++) free = `${name} (${number})`;
    const sheet = new Worksheet(free, options);
    this.sheets.push(sheet);
    return sheet;
  }

  /** `nameOrIndex` is the sheet's name or its index. Does nothing if there is no such sheet. */
  setActiveSheet(nameOrIndex: string | number): void {
    const index =
      typeof nameOrIndex === "number" ? nameOrIndex : this.sheets.findIndex(({ name }) => name === nameOrIndex);
    const active = this.sheets[index];
    if (!active) return;
    for (const sheet of this.sheets) if (sheet.view?.tabSelected) sheet.view = { ...sheet.view, tabSelected: false };
    active.view = { ...active.view, tabSelected: true };
    this._activeTabIndex = index;
  }

  /** Copies the cells, merges, columns and page setup of a sheet to a new one, and nothing else. */
  copySheet(sourceName: string, newName: string): Worksheet {
    const source = this.getSheet(sourceName);
    if (!source) throw new Error(`Sheet "${sourceName}" not found`);
    const copy = this.addSheet(newName);
    for (const { row, col, cell } of source.readAllCells()) {
      const { value, formula, arrayFormula, arrayRef, richText, style, comment, hyperlink } = cell;
      const kept = { value: value ?? undefined, formula, arrayFormula, arrayRef, richText, style, comment, hyperlink };
      copy.setCell(row, col, compact(structuredClone(kept)));
    }
    for (const { startRow, startCol, endRow, endCol } of source.merges) copy.merge(startRow, startCol, endRow, endCol);
    const used = source.getUsedRange();
    for (const [col, definition] of source.colDefs)
      if (used && col >= used.startCol && col <= used.endCol) copy.setColumn(col, structuredClone(definition));
    if (source.pageSetup) copy.pageSetup = { ...source.pageSetup };
    if (source.printArea) copy.printArea = source.printArea;
    return copy;
  }

  _syncLegacyProperties(): void {
    const { title, author, subject, description, keywords, company, lastModifiedBy, created, category, status } =
      this.properties;
    const core = { title, creator: author, subject, description, keywords, lastModifiedBy, created, category };
    this.coreProperties = { ...compact({ ...core, contentStatus: status }), ...compact(this.coreProperties) };
    this.extendedProperties = { ...compact({ company }), ...compact(this.extendedProperties) };
  }

  /** How many sheets there are of each kind. */
  _headingPairs(): { name: string; count: number }[] {
    const pairs = KINDS.map(([name, isOne]) => ({ name, count: this.sheets.filter(isOne).length }));
    const found = pairs.filter(({ count }) => count > 0);
    return found.length > 0 ? found : pairs.slice(0, 1);
  }
}
