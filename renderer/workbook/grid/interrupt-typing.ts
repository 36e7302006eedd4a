import {
  DOCS_NORMAL_EDITOR_UNIT_ID_KEY,
  type DocumentDataModel,
  ICommandService,
  IUndoRedoService,
  IUniverInstanceService,
  Quantity,
} from "@univerjs/core";
import { IDefinedNamesService } from "@univerjs/engine-formula";
import { DeviceInputEventType, IRenderManagerService } from "@univerjs/engine-render";
import {
  EditingRenderController,
  IEditorBridgeService,
  SetCellEditVisibleOperation,
  SheetCellEditorResizeService,
} from "@univerjs/sheets-ui";
import { KeyCode } from "@univerjs/ui";
import { isRecord, pause } from "../../../shared/index.ts";
import type { CellArea } from "../../../shared/workbook/index.ts";
import { signedFormula } from "../../../xlsx-runtime/formulas/index.ts";
import { GridHistory } from "./history.ts";
import type { GridRuntime } from "./runtime.ts";

/** The cell editor, if it is open. It exists only in a page. */
function openEditor({ univer }: GridRuntime): IEditorBridgeService | undefined {
  const bridge = univer.__getInjector().get(IEditorBridgeService, Quantity.OPTIONAL);
  return bridge?.isVisible().visible ? bridge : undefined;
}

/** The formula that people are typing, which may be invalid. Some begin it with + or - instead of =. */
export function typedFormula(
  { univer }: Pick<GridRuntime, "univer">,
  unitId: string,
  text: string,
): string | undefined {
  if (/^[=＝]/.test(text)) return text;
  const names = univer.__getInjector().get(IDefinedNamesService);
  return signedFormula(text, (word) => names.getValueByName(unitId, word) !== null);
}

/** The cell that is being edited. */
export function typedCell(runtime: GridRuntime) {
  const at = openEditor(runtime)?.getEditLocation();
  const units = runtime.univer.__getInjector().get(IUniverInstanceService);
  const typed = units.getUnit<DocumentDataModel>(DOCS_NORMAL_EDITOR_UNIT_ID_KEY);
  const text = typed?.getBody()?.dataStream.replace(/\r\n$/, "") ?? "";
  if (!at) return undefined;
  const { unitId, sheetId, row, column } = at;
  return { sheetId, row, column, text, formula: typedFormula(runtime, unitId, text) };
}

/** A parameter for closing the cell editor without the person's request. The text is kept, even if it is invalid. */
export const UNASKED = { isUnasked: true } as const;

/** Writes the text typed so far into its cell, while the editor stays open. Esc still restores the previous content. */
export async function writeTypedText({ univer, api }: GridRuntime): Promise<void> {
  const workbook = api.getActiveWorkbook();
  if (!workbook?.isCellEditing()) return;
  const injector = univer.__getInjector();
  const history = injector.get(IUndoRedoService);
  const typed = injector.get(IUniverInstanceService).getUnit<DocumentDataModel>(DOCS_NORMAL_EDITOR_UNIT_ID_KEY);
  const render = injector.get(IRenderManagerService).getRenderById(workbook.getId());
  if (!typed || !render || !(history instanceof GridHistory)) return;
  const before = history.topOf(workbook.getId());
  const submitted = render.with(EditingRenderController).submitCellData(typed);
  const step = history.topOf(workbook.getId());
  if (step && step !== before) {
    const leaving = injector.get(ICommandService).onCommandExecuted(({ id, params }) => {
      if (id !== SetCellEditVisibleOperation.id || !isRecord(params) || params.visible !== false) return;
      leaving.dispose();
      if (params.keycode === KeyCode.ESC && !params.isUnasked) history.undoStep(step);
    });
  }
  await submitted;
}

/**
 * Makes a change for which the grid may show another sheet, while a cell stays in edit mode. The editor moves with its
 * cell. The change is synchronous, so that no key can start a new edit in between.
 */
export function keepCellOpen(
  runtime: GridRuntime,
  change: () => void,
  placeAfter: (sheetId: string, cell: CellArea) => CellArea | undefined,
): void {
  const workbook = runtime.api.getActiveWorkbook();
  const injector = runtime.univer.__getInjector();
  const bridge = openEditor(runtime);
  const cell = bridge?.getEditLocation();
  if (!workbook || !bridge || !cell) {
    change();
    return;
  }
  const { unitId, sheetId, row, column } = cell;
  // The editor is already kept open while people select cells for a formula.
  const isHeld = bridge.isForceKeepVisible();
  bridge.enableForceKeepVisible();
  try {
    change();
    const place = placeAfter(sheetId, { startRow: row, startColumn: column, endRow: row, endColumn: column });
    const render = injector.get(IRenderManagerService).getRenderById(unitId);
    if (!place || !render) return;
    const sheet = workbook.getActiveSheet();
    if (sheet.getSheetId() === sheetId) {
      const primary = sheet.getSheet().getCellInfoInMergeData(place.startRow, place.startColumn);
      bridge.setEditCell({ scene: render.scene, engine: render.engine, unitId, sheetId, primary });
      injector.get(SheetCellEditorResizeService).fitTextSize();
    }
    // The position is set again, since the grid moves the editor even if rows of another sheet have changed.
    bridge.updateEditLocation(place.startRow, place.startColumn);
  } finally {
    if (!isHeld) bridge.disableForceKeepVisible();
  }
}

/**
 * Ends the editing of a cell for a change that the person hasn't requested. Returns a function that lets them continue
 * in the same cell, even if it has moved. Without that, their next key would replace the text.
 */
export async function interruptTyping(runtime: GridRuntime): Promise<(() => void) | undefined> {
  const { univer, api } = runtime;
  const workbook = api.getActiveWorkbook();
  if (!workbook?.isCellEditing()) return undefined;
  const isTyping = document.hasFocus();
  const injector = univer.__getInjector();
  const commands = injector.get(ICommandService);
  const bridge = injector.get(IEditorBridgeService);
  const kept = writeTypedText(runtime);
  // The text is already in the cell, even if Enter would reject it. Enter would also select the next cell.
  const leave = { ...UNASKED, visible: false, eventType: DeviceInputEventType.Keyboard, keycode: KeyCode.ESC };
  commands.syncExecuteCommand(SetCellEditVisibleOperation.id, { ...leave, unitId: workbook.getId() });
  await kept;
  if (!isTyping) return undefined;
  // People may continue typing before the change is made. The editor is then opened as by F2, which keeps the content.
  const keepsContent = commands.beforeCommandExecuted(({ id, params }) => {
    if (id !== SetCellEditVisibleOperation.id || !isRecord(params) || params.visible !== true) return;
    bridge.refreshEditCellState();
    Object.assign(params, { eventType: DeviceInputEventType.Keyboard, keycode: KeyCode.F2 });
  });
  await pause(0);
  return () => {
    keepsContent.dispose();
    if (api.getActiveWorkbook()?.getId() !== workbook.getId() || workbook.isCellEditing()) return;
    bridge.refreshEditCellState();
    workbook.startEditing();
  };
}
