/** Installs all changes to the grid's own behaviour. */
import { IUniverInstanceService, UniverInstanceType, type Workbook } from "@univerjs/core";
import { type Disposer, type GridRuntime, inReverse, installWholeCells, whenSheetsStart } from "../grid/index.ts";
import type { LazyWorkbook, Ref, ViewContext } from "../view/index.ts";
import { omitEmptyCells } from "./clipboard/bare-cells.ts";
import { pasteColumnWidths } from "./clipboard/column-widths.ts";
import { installComputedCopies } from "./clipboard/computed-copies.ts";
import { patchMergedCopies } from "./clipboard/copy-text.ts";
import { adoptDefaultFont } from "./clipboard/default-font.ts";
import { installFilteredCopyHook } from "./clipboard/filtered-rows.ts";
import { removeOutdatedMarks } from "./clipboard/outdated-marks.ts";
import { makeRoomBeforePaste } from "./clipboard/paste-room.ts";
import { patchPasteTarget } from "./clipboard/paste-target.ts";
import { installPastedCells } from "./clipboard/pasted-cells.ts";
import { pasteFormulas } from "./clipboard/pasted-formulas.ts";
import { pasteRowHeights } from "./clipboard/row-heights.ts";
import { pasteIntoEachRange } from "./clipboard/selected-ranges.ts";
import { moveFromActiveCell } from "./editing/arrow-moves.ts";
import { installBackwardMoves } from "./editing/backward-moves.ts";
import { keepEmptyRowHeights } from "./editing/cleared-rows.ts";
import { followCycledReferences } from "./editing/cycled-references.ts";
import { installDroppedCells } from "./editing/dropped-cells.ts";
import { scrollFromEdges } from "./editing/edge-scrolling.ts";
import { hideEditorElsewhere } from "./editing/editor-elsewhere.ts";
import { installEditorScrollFollow } from "./editing/editor-scroll.ts";
import { patchExtendedReferences } from "./editing/extended-references.ts";
import { installSelectionFill } from "./editing/fill-selection.ts";
import { jumpOverFormulas } from "./editing/filled-jumps.ts";
import { installFittedLines } from "./editing/fitted-lines.ts";
import { allowFormulasAcrossSheets } from "./editing/formulas-elsewhere.ts";
import { installFrozenLines } from "./editing/frozen-lines.ts";
import { patchFrozenScroll } from "./editing/frozen-scroll.ts";
import { keepInsertedFormats } from "./editing/inserted-formats.ts";
import { mirrorArrows } from "./editing/mirrored-arrows.ts";
import { manageNoteEditor } from "./editing/note-field.ts";
import { patchResizedLines } from "./editing/resized-lines.ts";
import { patchSelectedHeadings } from "./editing/selected-headings.ts";
import { keepSharedComponents } from "./editing/shared-components.ts";
import { installTabbedRows } from "./editing/tabbed-rows.ts";
import { wrapTypedBreaks } from "./editing/typed-breaks.ts";
import { showUndoneSheet } from "./editing/undone-sheet.ts";
import { patchWholeLines } from "./editing/whole-lines.ts";
import { followEdits, installComputedRules } from "./edits.ts";
import { installManyCopied } from "./many-cells/copy.ts";
import { installLongFill } from "./many-cells/fill.ts";
import { installLongLines } from "./many-cells/lines.ts";
import { installManyPasted } from "./many-cells/paste.ts";
import { installLongSort } from "./many-cells/sort.ts";
import { installLongUndo } from "./many-cells/undo.ts";
import { installNewSheetSizes } from "./new-sheets.ts";
import { patchColumnWidths } from "./rendering/column-widths.ts";
import { patchFittedTexts } from "./rendering/fitted-texts.ts";
import { installHeadingColors } from "./rendering/heading-colors.ts";
import { patchLineHeights } from "./rendering/line-heights.ts";
import { installListArrows } from "./rendering/list-arrows.ts";
import { patchMergedBorders } from "./rendering/merged-borders.ts";
import { installMirroredSheets } from "./rendering/mirrored-sheets.ts";
import { patchNarrowNumbers } from "./rendering/narrow-numbers.ts";
import { removePivotHeadingWarnings } from "./rendering/pivot-headings.ts";
import { drawWithoutLayerCopies } from "./rendering/plain-layers.ts";
import { patchRichTextOrder } from "./rendering/rich-text-order.ts";
import { installValidationHeights, patchRowHeights } from "./rendering/row-heights.ts";
import { stillCopyMarks } from "./rendering/still-marks.ts";
import { patchRtlText } from "./rendering/text-direction.ts";
import { patchVerticalAlign } from "./rendering/vertical-align.ts";
import { enterBooleansInCheckboxes } from "./rules/box-values.ts";
import { followCellsInSight } from "./rules/cells-in-sight.ts";
import { installCheckboxClearInterceptor } from "./rules/checkbox-clear.ts";
import { enterChosenItems } from "./rules/chosen-items.ts";
import { copyWithOwnFormats } from "./rules/copied-looks.ts";
import { installDependentLists } from "./rules/dependent-lists.ts";
import { keepOtherSides } from "./rules/drawn-sides.ts";
import { hideEmptyBars } from "./rules/empty-bars.ts";
import { followFirstCells } from "./rules/first-cells.ts";
import { showInputMessages } from "./rules/input-messages.tsx";
import { fillLateLists } from "./rules/late-lists.ts";
import { includeSpilledResults } from "./rules/results-beside.ts";
import { refuseUnfitRules } from "./rules/rule-forms.ts";
import { skipSheetsWithoutRules } from "./rules/sheets-without-rules.ts";
import { confirmValidations } from "./rules/validation-form.ts";
import { patchValidationRuleNames } from "./rules/validation-names.ts";
import { installCopyNames, patchSheetNameCheck } from "./sheet-names.ts";
import { drawArrowsOfTables } from "./tables/filter-arrows.ts";
import { tickFilterItemsByText } from "./tables/filter-list.ts";
import { orderFilterItemsByValue } from "./tables/filter-order.ts";
import { namePointedColumns } from "./tables/pointed-columns.ts";
import { moveFilterWithUse } from "./tables/resting-filters.ts";

/** Called once the grid exists, and before it shows its first workbook. */
export function installGridExtensions(runtime: GridRuntime, lazyWorkbookRef: Ref<LazyWorkbook>): Disposer {
  patchLineHeights();
  patchVerticalAlign();
  patchMergedBorders();
  patchNarrowNumbers();
  patchFittedTexts();
  patchRowHeights();
  patchColumnWidths();
  patchRtlText();
  patchSelectedHeadings();
  patchWholeLines();
  patchResizedLines();
  patchExtendedReferences();
  patchFrozenScroll();
  patchRichTextOrder();
  const view: ViewContext = { gridRef: { current: runtime }, lazyWorkbookRef };
  const disposers = [
    installWholeCells(),
    drawWithoutLayerCopies(runtime),
    installMirroredSheets(runtime),
    installFrozenLines(runtime),
    keepInsertedFormats(runtime),
    installHeadingColors(runtime),
    installBackwardMoves(runtime, lazyWorkbookRef),
    moveFromActiveCell(),
    jumpOverFormulas(),
    // This has to come after the other changes of arrow keys, to which it passes the mirrored direction.
    mirrorArrows(),
    scrollFromEdges(),
    installTabbedRows(lazyWorkbookRef),
    keepEmptyRowHeights(),
    installFittedLines(runtime),
    patchNewWorkbooks(runtime),
    tickFilterItemsByText(),
    orderFilterItemsByValue(runtime),
    installNewSheetSizes(runtime, lazyWorkbookRef),
    moveFilterWithUse(runtime, lazyWorkbookRef),
    drawArrowsOfTables(runtime, lazyWorkbookRef),
    installCopyNames(runtime),
    whenSheetsStart(runtime, () => {
      const sight = followCellsInSight(runtime);
      const started = [
        keepSharedComponents(runtime),
        sight.dispose,
        installValidationHeights(runtime),
        installComputedRules(runtime, sight),
        enterChosenItems(runtime),
        enterBooleansInCheckboxes(runtime),
        installDependentLists(runtime),
        fillLateLists(runtime),
        followFirstCells(runtime),
        hideEmptyBars(runtime),
        includeSpilledResults(runtime),
        showInputMessages(runtime),
        keepOtherSides(runtime),
        skipSheetsWithoutRules(runtime),
        patchMergedCopies(runtime),
        patchPasteTarget(runtime),
        makeRoomBeforePaste(runtime),
        omitEmptyCells(runtime),
        installFilteredCopyHook(runtime),
        installPastedCells(runtime, view),
        pasteColumnWidths(runtime),
        pasteRowHeights(runtime),
        copyWithOwnFormats(runtime),
        pasteFormulas(runtime, view),
        removeOutdatedMarks(runtime),
        installManyCopied(runtime, view),
        installComputedCopies(runtime, view),
        installManyPasted(runtime, view),
        pasteIntoEachRange(runtime),
        installLongSort(runtime, view),
        installLongFill(runtime, view),
        installLongLines(runtime, view),
        installLongUndo(runtime, view),
        stillCopyMarks(runtime),
        patchValidationRuleNames(runtime, lazyWorkbookRef),
        refuseUnfitRules(runtime, lazyWorkbookRef),
        confirmValidations(runtime),
        installListArrows(runtime),
        removePivotHeadingWarnings(runtime, lazyWorkbookRef),
        installCheckboxClearInterceptor(runtime),
        installSelectionFill(runtime),
        wrapTypedBreaks(runtime),
        manageNoteEditor(runtime),
        showUndoneSheet(runtime),
        installDroppedCells(runtime, lazyWorkbookRef),
        namePointedColumns(runtime, lazyWorkbookRef),
        followEdits(runtime, lazyWorkbookRef),
        installEditorScrollFollow(runtime),
        hideEditorElsewhere(runtime),
        followCycledReferences(runtime),
        allowFormulasAcrossSheets(runtime),
      ];
      return inReverse(started);
    }),
  ];
  return inReverse(disposers);
}

function patchNewWorkbooks({ univer }: GridRuntime): Disposer {
  const workbooks = univer.__getInjector().get(IUniverInstanceService);
  const added = workbooks.getTypeOfUnitAdded$<Workbook>(UniverInstanceType.UNIVER_SHEET).subscribe(({ unit }) => {
    patchSheetNameCheck(unit);
    adoptDefaultFont(unit);
  });
  return () => added.unsubscribe();
}
