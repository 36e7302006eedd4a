/** Writes unsaved changes to recovery copies, which are offered after a crash. */
import { DOCS_NORMAL_EDITOR_UNIT_ID_KEY, type DocumentDataModel, IUniverInstanceService } from "@univerjs/core";
import { IEditorBridgeService } from "@univerjs/sheets-ui";
import { clamp, getOrCreate, isSameJson, MIB } from "../../../shared/index.ts";
import {
  MAX_CELL_TEXT,
  MAX_FORMULA_TEXT,
  type WorkbookBridge,
  type WorkbookCellEdit,
} from "../../../shared/workbook/index.ts";
import { type GridRuntime, plainTextOf } from "../grid/index.ts";
import { type AddedVisual, CellEdits, cellKey, type EditJournal } from "../journal/index.ts";
import { enteredValue } from "../numbers/index.ts";
import { forHost, isAtLongWork, isBeingWritten, type LazyWorkbook, type ViewContext } from "../view/index.ts";
import { boundGridWorkbook } from "./baseline.ts";
import { type TransferBridge, transferSaveEdits } from "./edit-transfer.ts";
import { buildSavePayload, changesWithoutResults } from "./payload.ts";
import { hasUserChanges } from "./save-state.ts";
import { projectUserState } from "./user-state.ts";

const TICK_MS = 500;
/**
 * A copy is written after a pause, or at the latest after this time, so that a crash costs only a few seconds of work.
 */
const PAUSE_MS = 1500;
const MAX_WAIT_MS = 3000;
/**
 * How long a running save delays a copy. Most saves end sooner. Others wait for results, for a slow drive, or until
 * people choose a place.
 */
const MAX_SAVE_MS = 8000;
/**
 * The pause between two copies. It depends on how long the last copy took, so that large workbooks are written less
 * often.
 */
const REST_MS = { min: 2000, max: 15_000 };
const REST_PER_COST = 5;
/** The interval for checking for changes that weren't reported by the journal. */
const LOOK_MS = 30_000;
/**
 * Each copy includes all added pictures, which blocks the window. The pause is extended by its usual length for each
 * such amount of bytes.
 */
const PICTURES_A_REST = 8 * MIB;
const MAX_RESTS = 10;

interface Written {
  readonly sessionId: string;
  /** The added objects. As the journal never changes them in place, equal identities mean that nothing has changed. */
  readonly visuals: readonly AddedVisual[];
  readonly rest: string;
  readonly typed: TypedCell | undefined;
}

function isSame(now: Written, written: Written): boolean {
  return (
    now.sessionId === written.sessionId &&
    now.rest === written.rest &&
    isSameJson(now.typed, written.typed) &&
    now.visuals.length === written.visuals.length &&
    now.visuals.every((visual, at) => visual === written.visuals[at])
  );
}

interface RecoveryCopies {
  /** Has to be called for every change. */
  noteChange(): void;
  end(): void;
}

export function writeRecoveryCopies(
  { gridRef, lazyWorkbookRef }: ViewContext,
  bridge: TransferBridge & Pick<WorkbookBridge, "writeRecoveryCopy"> = window.workbookHost,
): RecoveryCopies {
  let written: Written | undefined;
  let restMs = REST_MS.min;
  let lookedAt = Date.now();
  /** The times of the first and last change since the last copy. */
  let changed: { readonly since: number; readonly last: number } | undefined;
  let isWriting = false;
  /**
   * Whether the copy was written during a save. The host removes it after the save, although it may have later changes.
   */
  let isBesideSave = false;
  /** The text in the cell editor at the last check. */
  let typed: TypedCell | undefined;

  function isDue(now: number): boolean {
    if (!changed) return now - lookedAt >= LOOK_MS;
    if (now - lookedAt < restMs) return false;
    if (isSaving()) return now - changed.since >= MAX_SAVE_MS;
    return now - changed.last >= PAUSE_MS || now - changed.since >= MAX_WAIT_MS;
  }

  function isSaving(): boolean {
    const state = lazyWorkbookRef.current;
    return state !== undefined && isBeingWritten(state);
  }

  async function write(): Promise<void> {
    const [runtime, state] = [gridRef.current, lazyWorkbookRef.current];
    if (!runtime || !state || state.disposed || state.lease.backgroundClose) return;
    const { sessionId, automaticRecoveryDisabled } = state.file;
    lookedAt = Date.now();
    changed = undefined;
    isBesideSave = isSaving();
    if (automaticRecoveryDisabled) return;
    const userState = projectUserState(state.editJournal, changesWithoutResults(runtime, state));
    const { visualAdditions: _, ...rest } = userState.rest;
    const visuals = [...state.editJournal.visualAdds];
    const now = { sessionId, visuals, rest: JSON.stringify([userState.cells, rest]), typed };
    const hasChanges = hasUserChanges(userState) || typed !== undefined;
    // If people have cancelled their typing, the copy is written again without that text.
    const isGivenUp = !hasChanges && written?.typed !== undefined && written.sessionId === sessionId;
    if ((written && isSame(now, written)) || !(hasChanges || isGivenUp)) return;
    const sent = forHost(state, buildSavePayload(runtime, state, { withResults: false }));
    const cells = new Map([...state.editJournal.cells].map(([id, edits]) => [id, new CellEdits(edits)]));
    if (typed) addTypedCell(cells, typed);
    const edits = await transferSaveEdits(bridge, state, { ...state.editJournal, cells });
    const asInFile = isGivenUp && { restoreWriteBack: true as const };
    await bridge.writeRecoveryCopy({ ...sent, ...edits, sessionId, mode: "save", ...asInFile });
    written = now;
    const pictures = visuals.reduce((bytes, { mediaDataUrl = "" }) => bytes + mediaDataUrl.length, 0);
    const usual = clamp((Date.now() - lookedAt) * REST_PER_COST, REST_MS.min, REST_MS.max);
    restMs = usual * Math.min(1 + Math.floor(pictures / PICTURES_A_REST), MAX_RESTS);
  }

  function lookAtEditor(): void {
    const [runtime, state] = [gridRef.current, lazyWorkbookRef.current];
    const now = runtime && state && cellBeingTyped(runtime, state);
    if (!isSameJson(now, typed)) noteChange();
    typed = now;
  }

  const timer = setInterval(() => {
    lookAtEditor();
    if (isBesideSave && !isSaving()) {
      isBesideSave = false;
      noteChange();
    }
    if (isWriting || isAtLongWork() || !isDue(Date.now())) return;
    isWriting = true;
    write()
      .catch((error: unknown) => {
        console.warn("[xlsx] recovery copy failed", error);
        // After an error, this tries again after the next pause.
        noteChange();
      })
      .finally(() => {
        isWriting = false;
      });
  }, TICK_MS);

  function noteChange(): void {
    const now = Date.now();
    changed = { since: changed?.since ?? now, last: now };
  }

  return { noteChange, end: () => clearInterval(timer) };
}

type TypedCell = Pick<WorkbookCellEdit, "sheetId" | "row" | "column" | "value" | "formula">;

/** The text in the open cell editor. It isn't in the journal until people confirm it. */
function cellBeingTyped(runtime: GridRuntime, state: LazyWorkbook): TypedCell | undefined {
  const workbook = boundGridWorkbook(runtime, state);
  if (!workbook?.isCellEditing()) return undefined;
  const injector = runtime.univer.__getInjector();
  const editor = injector.get(IEditorBridgeService);
  const place = editor.getEditLocation();
  const typed = injector.get(IUniverInstanceService).getUnit<DocumentDataModel>(DOCS_NORMAL_EDITOR_UNIT_ID_KEY);
  if (!editor.getEditorDirty() || !typed || place?.unitId !== workbook.getId()) return undefined;
  const { sheetId, row, column } = place;
  const text = plainTextOf(typed.getSnapshot());
  const before = plainTextOf(editor.getLatestEditCellState()?.documentLayoutObject.documentModel?.getSnapshot());
  if (text === before) return undefined;
  if (/^=./s.test(text))
    return text.length > MAX_FORMULA_TEXT ? undefined : { sheetId, row, column, value: null, formula: text };
  if (text.length > MAX_CELL_TEXT) return undefined;
  const format = workbook.getSheetBySheetId(sheetId)?.getSheet().getComposedCellStyle(row, column).n?.pattern;
  return { sheetId, row, column, value: enteredValue(format ?? "General", text, state.file.date1904 === true) };
}

/** Adds the typed text to the copied cells. The cell keeps unsaved changes of its format. */
function addTypedCell(cells: EditJournal["cells"], { sheetId, ...typed }: TypedCell): void {
  const key = cellKey(typed.row, typed.column);
  const edits = getOrCreate(cells, sheetId, () => new CellEdits());
  const { style, styleReset } = edits.get(key) ?? {};
  edits.set(key, { ...typed, hasValue: true, ...(style && { style }), ...(styleReset && { styleReset }) });
}
