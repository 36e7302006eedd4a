import { shortened } from "../../../shared/index.ts";
import {
  areaAddress,
  areaAround,
  type CellArea,
  cellArea,
  cellCountOf,
  MAX_AGGREGATE_TOP_VALUES,
  parseCell,
} from "../../../shared/workbook/index.ts";
import { seenNames } from "../features/index.ts";
import { isNumberCut } from "../numbers/index.ts";
import { sheetIdOf } from "../plans/index.ts";
import { type CellRecord, isSheetInGrid } from "../reading/index.ts";
import type { AgentQueue } from "./connection/agent-queue.ts";
import {
  findSheet,
  gridSheet,
  listSheets,
  openedFile,
  readShownCells,
  restoreSight,
  sheetDimensions,
  shownWorkbook,
  type WorkbookAccess,
} from "./reading/access.ts";
import { aggregateRange } from "./reading/aggregate.ts";
import { readSheetFeatures } from "./reading/features.ts";
import type { FormatRecord } from "./reading/format-record.ts";
import { readGridFormats } from "./reading/formats.ts";
import { findCells } from "./reading/search.ts";
import { selectRange } from "./reading/selection.ts";
import { traceDependents, tracePrecedents } from "./reading/traces.ts";
import type { WorkbookInfo, XlsxToolHost } from "./tool-host.ts";

/** The maximum number of cells that a request loads into the grid. */
const MAX_LOADED_CELLS = 100_000;

/** Some workbooks have thousands of defined names, which would fill a model's context. */
const MAX_NAMES = 300;

/** The maximum length of a query. Its first steps say where the data comes from. */
const MAX_QUERY_LENGTH = 2000;

const queriesOf = (access: WorkbookAccess) =>
  openedFile(access)?.file.powerQueries?.map(({ name, formula }) => ({
    name,
    formula: shortened(formula, MAX_QUERY_LENGTH),
  }));

function describeWorkbook(access: WorkbookAccess): WorkbookInfo | undefined {
  const list = listSheets(access);
  const workbook = shownWorkbook(access);
  const runtime = access.view.gridRef.current;
  if (!list || !workbook || !runtime) return undefined;
  const selection = workbook.getActiveRange()?.getRange();
  const names = seenNames(runtime, workbook);
  const powerQueries = queriesOf(access);
  return {
    workbook: openedFile(access)?.file.name ?? workbook.getName(),
    activeSheetId: list.activeId,
    ...(selection && { selection: areaAddress(selection) }),
    sheets: list.sheets.map(({ id, name }) => ({
      id,
      name,
      ...sheetDimensions(access, id),
      ...(gridSheet(access, id)?.isSheetHidden() && { hidden: true }),
    })),
    definedNames: names
      .slice(0, MAX_NAMES)
      .map((entry) => ({ name: entry.getName(), ref: entry.getFormulaOrRefString() })),
    ...(names.length > MAX_NAMES && { definedNamesLeftOut: names.length - MAX_NAMES }),
    ...(powerQueries && { powerQueries }),
  };
}

const MAX_JOINED_CELLS = 20_000;

/** If the area around all cells is small, it is loaded as a whole, and otherwise each cell separately. */
function areasOf(addresses: readonly string[]): CellArea[] {
  const cells = addresses.flatMap((address) => parseCell(address) ?? []);
  const single = cells.map(({ row, column }) => cellArea(row, column));
  if (single.length === 0) return [];
  const around = single.reduce(areaAround);
  return cellCountOf(around) <= MAX_JOINED_CELLS ? [around] : single;
}

async function readCells(
  access: WorkbookAccess,
  addresses: readonly string[],
  sheetId: string | undefined,
): Promise<Map<string, CellRecord>> {
  const { id } = findSheet(access, sheetId);
  const found = new Map<string, CellRecord>();
  for (const area of areasOf(addresses))
    for (const { row, column, cell } of (await readShownCells(access, id, area)).entries())
      found.set(`${row}:${column}`, cell);
  const sheet = gridSheet(access, id);
  const hidesRows = (sheet?.getFilter()?.getFilteredOutRows().length ?? 0) > 0;
  return new Map(
    addresses.flatMap((address) => {
      const place = parseCell(address);
      if (!place) return [];
      const { row, column } = place;
      const cell = found.get(`${row}:${column}`) ?? { value: null };
      const isCut = typeof cell.value === "number" && sheet && isNumberCut(sheet, row, column);
      const isOfShownRows = hidesRows && /\bSUBTOTAL\(/i.test(cell.formula ?? "");
      return [[address, { ...cell, ...(isCut && { isCut }), ...(isOfShownRows && { isOfShownRows }) }] as const];
    }),
  );
}

export function createToolHost(access: WorkbookAccess, queue: AgentQueue): XlsxToolHost {
  async function ensureRangeLoaded(area: CellArea, sheetId?: string): Promise<boolean> {
    const state = openedFile(access);
    const sheet = gridSheet(access, sheetId);
    if (!state || state.flags.preloadComplete) return true;
    if (!sheet) return false;
    if (isSheetInGrid(state, sheet.getSheetId())) return true;
    if (cellCountOf(area) > MAX_LOADED_CELLS) return false;
    return access.loadRange(sheet, area);
  }
  const idOf = (named: string | undefined) => named && sheetIdOf(listSheets(access)?.sheets ?? [], named);
  return {
    getActiveSheetInfo: () => describeWorkbook(access),
    aggregateRange: (range, sheet, top = MAX_AGGREGATE_TOP_VALUES) => aggregateRange(access, range, idOf(sheet), top),
    ensureRangeLoaded: (area, sheet) => ensureRangeLoaded(area, idOf(sheet)),
    readCells: (addresses, sheet) => readCells(access, addresses, idOf(sheet)),
    async readFormats(addresses, named) {
      const { id } = findSheet(access, idOf(named));
      for (const area of areasOf(addresses)) await ensureRangeLoaded(area, id);
      const [workbook, sheet] = [shownWorkbook(access), gridSheet(access, id)];
      const formats =
        workbook && sheet
          ? readGridFormats({ workbook, state: openedFile(access) }, sheet, addresses)
          : new Map<string, FormatRecord>();
      await restoreSight(access);
      return formats;
    },
    readSheetFeatures: (sheet) => readSheetFeatures(access, idOf(sheet)),
    findCells: ({ sheetId: sheet, ...query }) =>
      findCells(access, { ...query, ...(sheet && { sheetId: idOf(sheet) }) }),
    selectRange: (sheet, area) => selectRange(access, idOf(sheet), area),
    tracePrecedents: (sheet, address) => tracePrecedents(access, idOf(sheet), address),
    traceDependents: (sheet, address) => traceDependents(access, idOf(sheet), address),
    proposeOperations: (input) => queue.enqueueXlsxPlan(input),
  };
}
