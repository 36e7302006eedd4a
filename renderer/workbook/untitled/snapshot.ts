import type { FormatPatch, VisualObject } from "../../../shared/workbook/index.ts";
import type { CellRecord } from "../reading/index.ts";

export interface EngineSheet {
  readonly id: string;
  readonly name: string;
  readonly hidden?: true;
  /** By A1 address; the others are empty. */
  readonly cells: ReadonlyMap<string, CellRecord>;
  readonly visuals?: readonly VisualObject[];
  /** By A1 range; a later one lies over those before it. */
  readonly styles?: readonly (readonly [range: string, format: FormatPatch])[];
  readonly merges?: readonly string[];
  /** In points, by the row's number from 1. */
  readonly rowHeights?: ReadonlyMap<number, number>;
  /** In pixels, by the column's letters. */
  readonly colWidths?: ReadonlyMap<string, number>;
}

/** The untitled workbook that the view holds itself while no file is open. */
export interface EngineSnapshot {
  /** Every applied plan, and every undo, gives a new one. */
  readonly revision: number;
  /** In tab order. */
  readonly sheets: readonly EngineSheet[];
}
