import {
  CellValueType,
  DOCS_NORMAL_EDITOR_UNIT_ID_KEY,
  type DocumentDataModel,
  ICommandService,
  type IDocumentData,
  IUniverInstanceService,
  isTextFormat,
  normalizeTextRuns,
  Tools,
  UniverInstanceType,
  type Workbook,
} from "@univerjs/core";
import { SetRangeValuesCommand, SheetsSelectionsService } from "@univerjs/sheets";
import { EditingRenderController, IEditorBridgeService } from "@univerjs/sheets-ui";
import { type Disposer, formatAt, type GridRuntime, inReverse, wrapMethod } from "../grid/index.ts";

/** What the grid does with a cell's content once its editor is left. */
interface Editing {
  _submitEdit(content: IDocumentData, fillsSelection?: boolean): Promise<boolean>;
}

/** Of a formula, the colours say where it leads. */
function contentOf({ body }: Pick<IDocumentData, "body">): object {
  const { dataStream: text = "", textRuns = [], customRanges = [] } = body ?? {};
  if (text.startsWith("=")) return { text };
  return Tools.deepClone({ text, formats: normalizeTextRuns(textRuns), customRanges });
}

/** With the apostrophe that keeps a text from being read. */
function asText(content: IDocumentData): IDocumentData {
  const text = content.body?.dataStream ?? "";
  return /^(?:['=]|\r\n$)/.test(text) ? content : { ...content, body: { ...content.body, dataStream: `'${text}` } };
}

/**
 * Whoever leaves a cell with what they found in it has changed nothing, and nothing is written. The grid would read the
 * text of the editor anew, which may say less than the cell holds, or something else.
 */
export function keepUnchangedCells({ univer }: GridRuntime): Disposer {
  const injector = univer.__getInjector();
  const editor = injector.get(IEditorBridgeService);
  const units = injector.get(IUniverInstanceService);
  /** What the open editor and its cell have in common. Absent when somebody types over the cell. */
  let found: object | undefined;
  let unwrap: Disposer | undefined;

  function open(): void {
    unwrap ??= wrapMethod(injector.get(EditingRenderController) as unknown as Editing, "_submitEdit", submit);
    const held = units.getUnit<DocumentDataModel>(DOCS_NORMAL_EDITOR_UNIT_ID_KEY)?.getSnapshot();
    const offered = editor.getEditCellState()?.documentLayoutObject.documentModel?.getBody()?.dataStream;
    found = held?.body?.dataStream === offered && held ? contentOf(held) : undefined;
  }

  const submit = (own: Editing["_submitEdit"]) => async (content: IDocumentData, fillsSelection?: boolean) => {
    const now = contentOf(content);
    if (!Tools.diffValue(now, found)) {
      const isEdited = found !== undefined;
      found = now;
      return own(isEdited && holdsDigits() ? asText(content) : content, fillsSelection);
    }
    if (fillsSelection) fillSelection(content);
    return true;
  };

  function editedCell() {
    const { unitId, sheetId, row, column } = editor.getEditLocation() ?? {};
    if (!unitId || !sheetId || row === undefined || column === undefined) return undefined;
    const sheet = units.getUnit<Workbook>(unitId, UniverInstanceType.UNIVER_SHEET)?.getSheetBySheetId(sheetId);
    const cell = sheet?.getCellRaw(row, column);
    return sheet && cell && { cell, format: formatAt(sheet, row, column), place: { unitId, subUnitId: sheetId } };
  }

  /** Whether the cell has a number as a text, such as 00005, and would take one as a number. */
  function holdsDigits(): boolean {
    const edited = editedCell();
    return edited?.cell.t === CellValueType.FORCE_STRING && !isTextFormat(edited.format ?? "General");
  }

  /** Ctrl+Enter also puts what a cell already holds into the others. */
  function fillSelection({ body }: IDocumentData): void {
    const edited = editedCell();
    const selections = injector.get(SheetsSelectionsService).getCurrentSelections();
    const range = selections.at(-1)?.range;
    if (!edited || !range) return;
    const isOneCell = range.startRow === range.endRow && range.startColumn === range.endColumn;
    if (isOneCell && selections.length === 1) return;
    const { cell, place } = edited;
    const text = body?.dataStream.replace(/\r\n$/, "") ?? "";
    const value = cell.f || cell.si ? { f: cell.f || text } : { v: cell.v, t: cell.t, p: cell.p };
    const params = { redoUndoId: "fill", ...place, range, value };
    injector.get(ICommandService).syncExecuteCommand(SetRangeValuesCommand.id, params);
  }

  const opening = wrapMethod(editor, "changeVisible", (change) => (visibility) => {
    const wasOpen = editor.isVisible().visible;
    change(visibility);
    if (visibility.visible && !wasOpen) open();
  });
  return inReverse([opening, () => unwrap?.()]);
}
