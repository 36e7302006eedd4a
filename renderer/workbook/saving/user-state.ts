/** The person's changes in a canonical form, by which two states of a workbook can be compared. */
import { sha256 } from "@noble/hashes/sha2.js";
import { bytesToHex, utf8ToBytes } from "@noble/hashes/utils.js";
import { isRecord } from "../../../shared/index.ts";
import { type EditJournal, type SheetId, sheetsWithEdits } from "../journal/index.ts";
import type { OtherChanges } from "./payload.ts";

export interface UserState {
  /** The revisions of the sheets' cells, which stand for the edits since there can be millions. */
  readonly cells: readonly (readonly [SheetId, revision: number])[];
  readonly rest: OtherChanges;
}

const byText = (a: string, b: string) => (a < b ? -1 : a > b ? 1 : 0);

interface AtCell {
  readonly sheetId: string;
  readonly row: number;
  readonly column: number;
}

const byCell = (a: AtCell, b: AtCell) => byText(a.sheetId, b.sheetId) || a.row - b.row || a.column - b.column;

function bySheet<State extends { readonly sheetId: string }>(states: readonly State[]): State[] {
  return states.toSorted((a, b) => byText(a.sheetId, b.sheetId));
}

/** The canonical form of a journal's changes. The order of lists makes no difference in it. */
export function projectUserState(journal: EditJournal, rest: OtherChanges): UserState {
  return {
    cells: sheetsWithEdits(journal)
      .map(([sheetId, { revision }]) => [sheetId, revision] as const)
      .sort(([a], [b]) => byText(a, b)),
    rest: {
      ...rest,
      cfStates: bySheet(rest.cfStates),
      dvStates: bySheet(rest.dvStates),
      filterStates: bySheet(rest.filterStates),
      noteStates: bySheet(rest.noteStates).map((state) => ({
        ...state,
        notes: state.notes.toSorted((a, b) => a.row - b.row || a.column - b.column),
      })),
      pageSetupStates: bySheet(rest.pageSetupStates),
      sheetProtections: bySheet(rest.sheetProtections),
      protectedRangeStates: bySheet(rest.protectedRangeStates),
      hyperlinkEdits: rest.hyperlinkEdits.toSorted(byCell),
      pivotCacheRefreshPaths: rest.pivotCacheRefreshPaths.toSorted(byText),
      pivotRefreshUpdates: rest.pivotRefreshUpdates.toSorted((a, b) => byText(a.cachePath, b.cachePath)),
    },
  };
}

/** JSON whose records list their fields in one order. */
function canonicalJson(value: unknown): string {
  return JSON.stringify(value, (_, part: unknown) =>
    isRecord(part) ? Object.fromEntries(Object.entries(part).sort(([a], [b]) => byText(a, b))) : part,
  );
}

export const digestOfBytes = (bytes: Uint8Array): string => bytesToHex(sha256(bytes));

export const digestOf = (value: unknown): string => digestOfBytes(utf8ToBytes(canonicalJson(value)));
