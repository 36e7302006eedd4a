import { ICommandService, type IDisposable } from "@univerjs/core";
import {
  InsertColMutation,
  InsertRowMutation,
  MoveColsMutation,
  MoveRangeMutation,
  MoveRowsMutation,
  RemoveColMutation,
  RemoveRowMutation,
  ReorderRangeMutation,
} from "@univerjs/sheets";
import type { GridRuntime } from "../../grid/index.ts";

const MOVES: ReadonlySet<string> = new Set(
  [
    InsertRowMutation,
    RemoveRowMutation,
    MoveRowsMutation,
    InsertColMutation,
    RemoveColMutation,
    MoveColsMutation,
    MoveRangeMutation,
    ReorderRangeMutation,
  ].map(({ id }) => id),
);

/** Calls back when cells change their addresses, whoever it was that moved them. */
export function onCellsMoved({ univer }: GridRuntime, callback: () => void): IDisposable {
  const commands = univer.__getInjector().get(ICommandService);
  return commands.onCommandExecuted(({ id }) => {
    if (MOVES.has(id)) callback();
  });
}
