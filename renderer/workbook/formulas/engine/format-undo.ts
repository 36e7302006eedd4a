/**
 * To undo a change of format, the grid restores whole cells, including results that are outdated by then. Here such
 * undo steps are reduced to the formats.
 */
import { type IMutationInfo, type IUndoRedoItem, IUndoRedoService } from "@univerjs/core";
import { SetRangeValuesMutation } from "@univerjs/sheets";
import { type Disposer, GridHistory, type GridRuntime } from "../../grid/index.ts";

const isRecord = (value: unknown): value is Readonly<Record<string, unknown>> =>
  typeof value === "object" && value !== null;

/** The parameters with only the formats of their cells. Undefined if a cell has none. */
function styleOnlyCellValues<Params extends object>(params: Params): Params | undefined {
  const cellValue: unknown = Reflect.get(params, "cellValue");
  if (!isRecord(cellValue)) return undefined;
  const rows: Record<string, Record<string, { readonly s: unknown }>> = {};
  for (const [row, cells] of Object.entries(cellValue)) {
    if (!isRecord(cells)) return undefined;
    const styles: Record<string, { readonly s: unknown }> = {};
    for (const [column, cell] of Object.entries(cells)) {
      if (!isRecord(cell) || !Object.hasOwn(cell, "s")) return undefined;
      styles[column] = { s: cell.s };
    }
    rows[row] = styles;
  }
  return { ...params, cellValue: rows };
}

const setsCells = ({ id }: IMutationInfo) => id === SetRangeValuesMutation.id;

function changesFormatsOnly({ params }: IMutationInfo<object>): boolean {
  const cellValue: unknown = Reflect.get(params, "cellValue");
  return (
    isRecord(cellValue) &&
    Object.values(cellValue).every(
      (cells) =>
        isRecord(cells) && Object.values(cells).every((cell) => isRecord(cell) && Object.keys(cell).join() === "s"),
    )
  );
}

function reduceToFormats({ undoMutations, redoMutations }: IUndoRedoItem): void {
  const changes = redoMutations.filter(setsCells);
  if (changes.length === 0 || !changes.every(changesFormatsOnly)) return;
  for (const mutation of undoMutations.filter(setsCells))
    mutation.params = styleOnlyCellValues(mutation.params) ?? mutation.params;
}

export function installFormatOnlyUndo({ univer }: GridRuntime): Disposer {
  const history = univer.__getInjector().get(IUndoRedoService);
  if (!(history instanceof GridHistory)) return () => {};
  return history.extendEachStep(reduceToFormats);
}
