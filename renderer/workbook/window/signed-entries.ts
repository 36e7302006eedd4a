/**
 * Supports formulas that begin with + or -. The grid only lets people select cells and functions after "=", so it is
 * added as soon as they do either. The first selected cell is inserted here, since the grid would do it with a delay,
 * when people may have typed more.
 */
import { CommandType, DOCS_NORMAL_EDITOR_UNIT_ID_KEY, ICommandService, isTextFormat } from "@univerjs/core";
import { type Editor, IEditorService, InsertCommand } from "@univerjs/docs-ui";
import { IRenderManagerService } from "@univerjs/engine-render";
import { IDescriptionService } from "@univerjs/sheets-formula";
import {
  getCoordByOffset,
  IEditorBridgeService,
  SetCellEditVisibleOperation,
  SheetSkeletonManagerService,
} from "@univerjs/sheets-ui";
import { IShortcutService, KeyCode } from "@univerjs/ui";
import { isRecord } from "../../../shared/index.ts";
import { areaAddress, type CellArea, cellAddress } from "../../../shared/workbook/index.ts";
import { isComposing } from "../../ui-kit/index.ts";
import { type Disposer, type GridRuntime, inReverse, listenFirst, typedFormula } from "../grid/index.ts";

const SHEET = "canvas[id^='univer-sheet-main-canvas']";
const POINT_BY_KEY = "workbook.operation.point-from-signed-formula";
const ARROWS = [
  { binding: KeyCode.ARROW_LEFT, staticParameters: { down: 0, right: -1 } },
  { binding: KeyCode.ARROW_RIGHT, staticParameters: { down: 0, right: 1 } },
  { binding: KeyCode.ARROW_UP, staticParameters: { down: -1, right: 0 } },
  { binding: KeyCode.ARROW_DOWN, staticParameters: { down: 1, right: 0 } },
] as const;
/** This priority is before all other shortcuts for arrow keys, except those of the function list. */
const PRIORITY = 960;
const TAKES_REFERENCE = /[-+*/^&=<>(,]$/;
/** Matches the beginning of a function name. It needs two letters, since a single one begins too many texts. */
const FUNCTION_BEGUN = /(?<![\p{L}\p{N}_.])[a-z]{2,}$/iu;

interface Place {
  readonly row: number;
  readonly column: number;
}

/** A selected cell in the formula, which can still be replaced by another selection. */
interface Pointed extends Place {
  readonly before: string;
  readonly text: string;
}

const textOf = (editor: Readonly<Editor>) => editor.getDocumentData().body?.dataStream.replace(/\r\n$/, "") ?? "";

const areaOf = (one: Place, other: Place): CellArea => ({
  startRow: Math.min(one.row, other.row),
  endRow: Math.max(one.row, other.row),
  startColumn: Math.min(one.column, other.column),
  endColumn: Math.max(one.column, other.column),
});

export function completeSignedFormulas(runtime: GridRuntime): Disposer {
  const injector = runtime.univer.__getInjector();
  const cells = injector.get(IEditorBridgeService);
  const commands = injector.get(ICommandService);
  const editors = injector.get(IEditorService);
  const functions = injector.get(IDescriptionService);
  /** Whether the "=" at the beginning of the text was added here. */
  let isLent = false;
  let pointed: Pointed | undefined;

  /** The editor with text and the caret at its end. */
  function usedEditor(): Readonly<Editor> | undefined {
    const editor = editors.getFocusEditor();
    if (!editor || !cells.isVisible().visible) return undefined;
    return editor.getCursorPosition() === textOf(editor).length ? editor : undefined;
  }

  function isFormula(text: string): boolean {
    const at = cells.getEditLocation();
    if (!at || !/^[-+]/.test(text)) return false;
    const sheet = runtime.api.getActiveWorkbook()?.getSheetBySheetId(at.sheetId)?.getSheet();
    const isText = isTextFormat(sheet?.getComposedCellStyle(at.row, at.column).n?.pattern);
    return !isText && typedFormula(runtime, at.unitId, text) !== undefined;
  }

  function write(editor: Readonly<Editor>, text: string): void {
    isLent = true;
    const [unitId, { length }] = [editor.getEditorId(), textOf(editor)];
    const range = { startOffset: 0, endOffset: length, collapsed: length === 0 };
    void commands.executeCommand(InsertCommand.id, { unitId, range, body: { dataStream: text } });
  }

  /** The text after which a selected cell is inserted. */
  function textBefore(editor: Readonly<Editor> | undefined): string | undefined {
    const text = editor ? textOf(editor) : "";
    if (pointed?.text === text) return pointed.before;
    pointed = undefined;
    return TAKES_REFERENCE.test(text) && isFormula(`${text}A1`) ? `=${text}` : undefined;
  }

  function point(editor: Readonly<Editor>, before: string, from: Place, to = from): void {
    const isOneCell = from.row === to.row && from.column === to.column;
    const text = before + (isOneCell ? cellAddress(to.row, to.column) : areaAddress(areaOf(from, to)));
    if (text === textOf(editor)) return;
    write(editor, text);
    pointed = { ...to, before, text };
  }

  function placeOf({ offsetX, offsetY }: PointerEvent): Place | undefined {
    const render = injector.get(IRenderManagerService).getRenderById(cells.getEditLocation()?.unitId ?? "");
    const skeleton = render?.with(SheetSkeletonManagerService).getCurrentSkeleton();
    if (!render || !skeleton) return undefined;
    const { scaleX, scaleY } = render.scene.getAncestorScale();
    const isHeading =
      offsetX < skeleton.rowHeaderWidthAndMarginLeft * scaleX ||
      offsetY < skeleton.columnHeaderHeightAndMarginTop * scaleY;
    if (isHeading) return undefined;
    const { row, column } = getCoordByOffset(offsetX, offsetY, render.scene, skeleton);
    const merged = skeleton.worksheet.getMergedCell(row, column);
    return merged ? { row: merged.startRow, column: merged.startColumn } : { row, column };
  }

  let drag: { readonly editor: Readonly<Editor>; readonly before: string; readonly from: Place } | undefined;
  const press = (event: PointerEvent) => {
    const { target, button, shiftKey, ctrlKey, metaKey } = event;
    drag = undefined;
    if (button !== 0 || shiftKey || ctrlKey || metaKey || !(target instanceof Element) || !target.matches(SHEET))
      return;
    const editor = usedEditor();
    const before = textBefore(editor);
    const from = before === undefined ? undefined : placeOf(event);
    if (!editor || before === undefined || !from) return;
    event.stopImmediatePropagation();
    drag = { editor, before, from };
    point(editor, before, from);
  };
  const move = (event: PointerEvent) => {
    if (!drag) return;
    event.stopImmediatePropagation();
    const to = event.buttons > 0 && event.target instanceof Element && event.target.matches(SHEET) && placeOf(event);
    if (to) point(drag.editor, drag.before, drag.from, to);
  };
  /** Keeps the focus in the formula. */
  const keep = (event: MouseEvent) => {
    if (!drag) return;
    event.stopImmediatePropagation();
    event.preventDefault();
    if (event.type === "click") drag = undefined;
  };

  const type = (event: KeyboardEvent) => {
    const { key, ctrlKey, metaKey, altKey } = event;
    if (ctrlKey || metaKey || altKey || isComposing(event) || !/^[a-z]$/i.test(key)) return;
    const editor = usedEditor();
    const text = editor ? textOf(editor) : "";
    const begun = /^[-+]/.test(text) ? FUNCTION_BEGUN.exec(text + key)?.[0] : undefined;
    const isOffered = begun && functions.getSearchListByNameFirstLetter(begun).length > 0;
    if (editor && isOffered && isFormula(`${text.slice(0, 1 - begun.length)}1`)) write(editor, `=${text}`);
  };

  // If the entry isn't a formula after all, the added "=" is removed.
  const leaving = listenFirst(commands, ({ id, params }) => {
    if (id !== SetCellEditVisibleOperation.id || !isRecord(params) || params.visible !== false) return;
    const editor = isLent ? editors.getEditor(DOCS_NORMAL_EDITOR_UNIT_ID_KEY) : undefined;
    const text = editor ? textOf(editor) : "";
    isLent = false;
    pointed = undefined;
    if (text.startsWith("=") && !isFormula(text.slice(1))) editor?.replaceText(text.slice(1));
  });

  const registered = [
    commands.registerCommand({
      id: POINT_BY_KEY,
      type: CommandType.OPERATION,
      handler(_accessor, { down, right }: (typeof ARROWS)[number]["staticParameters"]) {
        const editor = usedEditor();
        const before = textBefore(editor);
        const from = pointed ?? cells.getEditLocation();
        if (!editor || before === undefined || !from) return false;
        point(editor, before, { row: Math.max(0, from.row + down), column: Math.max(0, from.column + right) });
        return true;
      },
    }),
    ...ARROWS.map((arrow) =>
      injector.get(IShortcutService).registerShortcut({
        ...arrow,
        id: POINT_BY_KEY,
        priority: PRIORITY,
        preconditions: () => textBefore(usedEditor()) !== undefined,
      }),
    ),
  ];
  const listeners = new AbortController();
  const inWindow = { capture: true, signal: listeners.signal };
  window.addEventListener("pointerdown", press, inWindow);
  window.addEventListener("pointermove", move, inWindow);
  for (const name of ["mousedown", "pointerup", "mouseup", "click"] as const)
    window.addEventListener(name, keep, inWindow);
  window.addEventListener("keydown", type, inWindow);
  return inReverse([() => leaving.dispose(), ...registered.map((one) => () => one.dispose()), () => listeners.abort()]);
}
