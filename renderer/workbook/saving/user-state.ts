/** What the user changed, in a form that is the same for the same changes however they came about. */
import { sha256 } from "@noble/hashes/sha2.js";
import { bytesToHex, utf8ToBytes } from "@noble/hashes/utils.js";
import { isRecord } from "../../../shared/index.ts";
import type { WorkbookCellEdit, WorkbookSavePayload } from "../../../shared/workbook/index.ts";

export interface UserState {
  readonly edits: readonly WorkbookCellEdit[];
  readonly rest: Omit<WorkbookSavePayload, "edits" | "editsTransferId">;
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

/** Results of formulas, the way in which edits travel and the order of lists are no part of it. */
export function projectUserState({ edits, editsTransferId: _, ...rest }: WorkbookSavePayload): UserState {
  return {
    edits: edits.map((edit) => (edit.formula === undefined ? edit : { ...edit, value: null })).sort(byCell),
    rest: {
      ...rest,
      formulaValues: [],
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

/** Edits are hashed in slices, since the text of all of them could be longer than a text can be. */
const SLICE = 10_000;

function digestOf(edits: readonly WorkbookCellEdit[], rest: unknown): string {
  const hash = sha256.create().update(utf8ToBytes(canonicalJson(rest)));
  for (let at = 0; at < edits.length; at += SLICE) hash.update(utf8ToBytes(canonicalJson(edits.slice(at, at + SLICE))));
  return bytesToHex(hash.digest());
}

export function userStateDigest({ edits, rest }: UserState): string {
  return digestOf(edits, rest);
}

export function payloadDigest({ edits, ...rest }: WorkbookSavePayload): string {
  return digestOf(edits, rest);
}
