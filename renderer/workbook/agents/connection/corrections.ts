import { ICommandService, type IDisposable } from "@univerjs/core";
import { type ISetRangeValuesMutationParams, SetRangeValuesMutation } from "@univerjs/sheets";
import { isRecord } from "../../../../shared/index.ts";
import {
  areaContains,
  type CellArea,
  cellAddress,
  cellArea,
  parseCell,
  type WorkbookOperation,
} from "../../../../shared/workbook/index.ts";
import { isWritingFile } from "../../grid/index.ts";
import { areaFrom, areaOf, cellText, checkSetRange, copyDestination, sheetIdOf } from "../../plans/index.ts";
import { listSheets, openedFile, readShownCells, type WorkbookAccess } from "../reading/access.ts";
import type { XlsxToolHost } from "../tool-host.ts";
import { MOVES_CELLS } from "./agent-queue.ts";

interface Corrected {
  readonly sheetId: string;
  readonly row: number;
  readonly column: number;
}

/** What the person has put into cells since agents last saw them. A plan that would replace it is refused, once. */
export interface Corrections extends IDisposable {
  /** The same tools. What they tell of cells is known from then on. */
  knowing(tools: XlsxToolHost): XlsxToolHost;
  /** Answers why the plan must wait. Its maker then knows what stands there, and may go on. */
  refusal(operations: readonly WorkbookOperation[]): Promise<string | undefined>;
}

const LISTED = 20;
const whole: CellArea = { startRow: 0, startColumn: 0, endRow: Infinity, endColumn: Infinity };

/** The cells whose content is gone afterwards, whatever it was, or may be elsewhere. */
function replacedArea(op: WorkbookOperation): CellArea | undefined {
  switch (op.op) {
    case "set_cell":
    case "set_formula":
    case "clear_cell":
      return areaOf(op.address);
    case "set_range": {
      const { startRow, startColumn } = checkSetRange(op);
      return areaFrom(startRow, startColumn, op.values.length, op.values[0]?.length ?? 0);
    }
    case "clear_range":
      return areaOf(op.range);
    case "fill_range":
      return areaOf(op.target);
    case "copy_range":
      return copyDestination(op);
    case "delete_sheet":
      return whole;
    default:
      // Where its cells are afterwards, an agent only knows of those that it knew before.
      return MOVES_CELLS.test(op.op) ? whole : undefined;
  }
}

/** Formats leave the content as it is, and so do formulas that follow cells which have moved. */
function isContent(cell: unknown): boolean {
  return !isRecord(cell) || "v" in cell || "p" in cell;
}

export function watchCorrections(access: WorkbookAccess): Corrections {
  const corrected = new Map<string, Corrected>();
  const commands = access.view.gridRef.current?.univer.__getInjector().get(ICommandService);
  /** Who hasn't looked yet believes nothing that a correction could make wrong. */
  let isSeen = false;

  const watch = commands?.onCommandExecuted(({ id, params }, options) => {
    if (!isSeen || id !== SetRangeValuesMutation.id || options?.onlyLocal || isWritingFile()) return;
    if (openedFile(access)?.flags.appliesPlan !== false) return;
    const { subUnitId: sheetId, cellValue } = params as ISetRangeValuesMutationParams;
    // A new record each time: what is typed while an agent reads isn't known to it.
    for (const [row, cells] of Object.entries(cellValue ?? {}))
      for (const [column, cell] of Object.entries(cells ?? {}))
        if (isContent(cell))
          corrected.set(`${sheetId} ${row} ${column}`, { sheetId, row: Number(row), column: Number(column) });
  });

  async function look<Result>(read: () => Promise<Result>, told: (result: Result) => Iterable<[string, string]>) {
    const before = new Map(corrected);
    isSeen = true;
    const result = await read();
    if (before.size === 0) return result;
    for (const [sheetId, address] of told(result)) {
      const { row, column } = parseCell(address) ?? {};
      const key = `${sheetId} ${row} ${column}`;
      if (corrected.get(key) === before.get(key)) corrected.delete(key);
    }
    return result;
  }

  return {
    knowing: (tools) => ({
      ...tools,
      readCells(addresses, named) {
        const { sheets = [], activeId = "" } = listSheets(access) ?? {};
        const sheetId = named === undefined ? activeId : sheetIdOf(sheets, named);
        return look(
          () => tools.readCells(addresses, named),
          () => addresses.map((address) => [sheetId, address]),
        );
      },
      findCells: (query) =>
        look(
          () => tools.findCells(query),
          ({ matches }) => {
            const { sheets = [] } = listSheets(access) ?? {};
            return matches.map(({ sheetName, address }) => [sheetIdOf(sheets, sheetName), address]);
          },
        ),
    }),
    async refusal(operations) {
      isSeen = true;
      if (corrected.size === 0) return undefined;
      const { sheets = [] } = listSheets(access) ?? {};
      const replaced = operations.flatMap((op) => {
        const area = "sheetId" in op && replacedArea(op);
        return area ? [{ area, sheetId: sheetIdOf(sheets, op.sheetId) }] : [];
      });
      const lost = [...corrected].filter(([, { sheetId, row, column }]) =>
        replaced.some((one) => one.sheetId === sheetId && areaContains(one.area, row, column)),
      );
      if (lost.length === 0) return undefined;
      const listed = await Promise.all(
        lost.slice(0, LISTED).map(async ([, { sheetId, row, column }]) => {
          const [cell] = (await readShownCells(access, sheetId, cellArea(row, column))).entries();
          return `${cellAddress(row, column)}: ${cellText(cell?.cell ?? { value: null })}`;
        }),
      );
      for (const [key] of lost) corrected.delete(key);
      const more = lost.length > LISTED ? `; …${lost.length - LISTED} more cells` : "";
      return `Nothing was written: the person has changed cells that this would replace or move since you last read them. They now hold ${listed.join("; ")}${more}. Keep what is theirs, and propose the rest anew. Replace it only if they asked for that.`;
    },
    dispose() {
      watch?.dispose();
    },
  };
}
