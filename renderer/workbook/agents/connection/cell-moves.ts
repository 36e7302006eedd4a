import { ICommandService, type IDisposable } from "@univerjs/core";
import { MoveRangeMutation, ReorderRangeMutation } from "@univerjs/sheets";
import { type GridRuntime, LINE_MOVES } from "../../grid/index.ts";

const MOVES: ReadonlySet<string> = new Set([...LINE_MOVES, MoveRangeMutation.id, ReorderRangeMutation.id]);

/** Calls back when cells change their addresses, whether the person or an agent has moved them. */
export function onCellsMoved({ univer }: GridRuntime, callback: () => void): IDisposable {
  const commands = univer.__getInjector().get(ICommandService);
  return commands.onCommandExecuted(({ id }) => {
    if (MOVES.has(id)) callback();
  });
}
