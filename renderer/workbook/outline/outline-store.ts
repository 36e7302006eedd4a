/** A number that goes up when the outline of the visible sheet may have changed. */
import { ICommandService } from "@univerjs/core";
import { SetColDataMutation, SetRowDataMutation, SetWorksheetRightToLeftMutation } from "@univerjs/sheets";
import { create } from "zustand";
import { type GridRuntime, LINE_MOVES } from "../grid/index.ts";

export const useOutlineRevision = create(() => 0);

const CHANGES: ReadonlySet<string> = new Set([
  ...LINE_MOVES,
  ...[SetRowDataMutation, SetColDataMutation, SetWorksheetRightToLeftMutation].map(({ id }) => id),
]);

export function followOutline({ univer }: GridRuntime): () => void {
  const listener = univer
    .__getInjector()
    .get(ICommandService)
    .onCommandExecuted(({ id }) => {
      if (CHANGES.has(id)) useOutlineRevision.setState((revision) => revision + 1);
    });
  return () => listener.dispose();
}
