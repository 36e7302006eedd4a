import {
  CellValueType,
  DOCS_NORMAL_EDITOR_UNIT_ID_KEY,
  type DocumentDataModel,
  type ICellData,
  ICommandService,
  type IDocumentData,
  type IStyleData,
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

/** The private methods by which the grid processes the content of the closed editor. */
interface Editing {
  _submitEdit(content: IDocumentData, fillsSelection?: boolean): Promise<boolean>;
  /** Removes from the new cell's style what is the same in this one. */
  _removeComposedCellStyleInCellData(cell: ICellData, style: IStyleData): void;
}

/**
 * The content of the editor for comparison. The formatting of formulas only has colours for their references, and is
 * left out.
 */
function contentOf({ body }: Pick<IDocumentData, "body">): object {
  const { dataStream: text = "", textRuns = [], customRanges = [] } = body ?? {};
  if (text.startsWith("=")) return { text };
  return Tools.deepClone({ text, formats: normalizeTextRuns(textRuns), customRanges });
}

/** The content with an apostrophe, which keeps a text from being parsed. */
function asText(content: IDocumentData): IDocumentData {
  const text = content.body?.dataStream ?? "";
  return /^(?:['=]|\r\n$)/.test(text) ? content : { ...content, body: { ...content.body, dataStream: `'${text}` } };
}

/**
 * Writes nothing if people close the editor without a change. The grid would parse the text of the editor again, which
 * may have less information than the cell, or another meaning. A new content gets no formatting that the editor only
 * had from a conditional format.
 */
export function keepUnchangedCells({ univer }: GridRuntime): Disposer {
  const injector = univer.__getInjector();
  const editor = injector.get(IEditorBridgeService);
  const units = injector.get(IUniverInstanceService);
  /** The original content of the open editor. Undefined if people are typing over the cell. */
  let found: object | undefined;
  let unwrap: Disposer | undefined;

  function open(): void {
    const editing = injector.get(EditingRenderController) as unknown as Editing;
    unwrap ??= inReverse([
      wrapMethod(editing, "_submitEdit", submit),
      wrapMethod(editing, "_removeComposedCellStyleInCellData", (remove) => (cell, style) => {
        remove(cell, { ...style, ...offeredStyle() });
      }),
    ]);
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

  /**
   * The style of the text that the editor was given. It may come from a conditional format that no longer applies when
   * the editor is closed.
   */
  function offeredStyle(): IStyleData {
    const [run, ...others] = editor.getEditCellState()?.documentLayoutObject.documentModel?.getBody()?.textRuns ?? [];
    return (others.length === 0 && run?.ts) || {};
  }

  function editedCell() {
    const { unitId, sheetId, row, column } = editor.getEditLocation() ?? {};
    if (!unitId || !sheetId || row === undefined || column === undefined) return undefined;
    const sheet = units.getUnit<Workbook>(unitId, UniverInstanceType.UNIVER_SHEET)?.getSheetBySheetId(sheetId);
    const cell = sheet?.getCellRaw(row, column);
    return sheet && cell && { cell, format: formatAt(sheet, row, column), place: { unitId, subUnitId: sheetId } };
  }

  /** Whether the cell has digits stored as text, such as 00005, which would become a number when parsed. */
  function holdsDigits(): boolean {
    const edited = editedCell();
    return edited?.cell.t === CellValueType.FORCE_STRING && !isTextFormat(edited.format ?? "General");
  }

  /** Ctrl+Enter also copies an unchanged content to the other selected cells. */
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
