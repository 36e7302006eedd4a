/** Lets changes by agents happen while the person types in a cell. */
import { pause } from "../../../shared/index.ts";
import { cellAddress } from "../../../shared/workbook/index.ts";
import { soundFormula } from "../../../xlsx-runtime/formulas/index.ts";
import { type GridRuntime, interruptTyping, typedCell, writeTypedText } from "../grid/index.ts";
import type { CellPlace } from "../plans/index.ts";

export interface AgentChange {
  /** Whether the change would overwrite or delete the content of this cell. */
  takes(cell: CellPlace): boolean;
  /**
   * Whether the change moves cells. References follow them in finished formulas only, not in one that is being typed.
   */
  readonly movesCells: boolean;
}

/** How long a change waits for the person to finish an entry. Most entries take less. */
const WAIT_MS = 4000;
/**
 * The time without a key after which the person seems to have left the cell open. Changes don't wait any longer then.
 */
const REST_MS = 15_000;

/**
 * Prepares for a change by an agent while the person is editing a cell. A change that concerns this cell, or that moves
 * cells while a formula is being typed, waits until the person has finished. It fails if that takes too long. If the
 * person seems to have left, the editing is interrupted, and the returned function resumes it.
 */
export function followTyping(runtime: GridRuntime) {
  let lastActAt = 0;
  for (const event of ["keydown", "pointerdown", "compositionend"])
    document.addEventListener(
      event,
      () => {
        lastActAt = Date.now();
      },
      true,
    );

  return async ({ takes, movesCells }: AgentChange): Promise<(() => void) | undefined> => {
    const end = Date.now() + WAIT_MS;
    for (;;) {
      const cell = typedCell(runtime);
      if (!cell) return undefined;
      const hasLeft = !document.hasFocus();
      const isTaken = takes(cell);
      if (!isTaken && !(cell.formula !== undefined && movesCells)) {
        // The person has switched to the conversation, so the typed content is saved for the agent. An incomplete
        // formula isn't.
        if (hasLeft && (cell.formula === undefined || soundFormula(cell.formula) !== undefined))
          await writeTypedText(runtime);
        return undefined;
      }
      if (hasLeft || Date.now() - lastActAt > REST_MS) return interruptTyping(runtime);
      if (Date.now() > end)
        throw new Error(
          `Nothing was written: the person is typing in ${cellAddress(cell.row, cell.column)} at this moment, and this would ${isTaken ? "replace that cell. Propose what leaves it alone now, and the rest later" : "interrupt them. Propose it again in a moment"}.`,
        );
      await pause(50);
    }
  };
}
