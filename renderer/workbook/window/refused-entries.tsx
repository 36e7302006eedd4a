/**
 * Checks entries against the validation of their cell without blocking. A rule with a formula takes a while, during
 * which the grid would put further text into the same cell, or lose it. Here, the next cell is selected immediately,
 * and a rejected entry is undone when the result is known.
 */
import { DataValidationErrorStyle, DataValidationStatus, IUndoRedoService } from "@univerjs/core";
import { DataValidatorRegistryService } from "@univerjs/data-validation";
import { SheetInterceptorService } from "@univerjs/sheets";
import { SheetDataValidationModel, SheetsDataValidationValidatorService } from "@univerjs/sheets-data-validation";
import { IEditorBridgeService } from "@univerjs/sheets-ui";
import { flushSync } from "react-dom";
import { filter, firstValueFrom } from "rxjs";
import { pause } from "../../../shared/index.ts";
import { Button, Dialog, showDialog } from "../../ui-kit/index.ts";
import { cellAt, type Disposer, GridHistory, type GridRuntime, wrapMethod } from "../grid/index.ts";
import { t } from "./texts.ts";

interface Entry {
  readonly unitId: string;
  readonly sheetId: string;
  readonly row: number;
  readonly column: number;
}

interface Refusal {
  readonly title: string;
  readonly message: string;
}

export function takeBackRefusedEntries({ univer, api }: GridRuntime): Disposer {
  const injector = univer.__getInjector();
  const editor = injector.get(IEditorBridgeService);
  const history = injector.get(IUndoRedoService);
  /** The last message. Messages are shown one after another. */
  let told = Promise.resolve();

  async function refusalOf({ unitId, sheetId, row, column }: Entry): Promise<Refusal | undefined> {
    const rule = injector.get(SheetDataValidationModel).getRuleByLocation(unitId, sheetId, row, column);
    const validator = rule && injector.get(DataValidatorRegistryService).getValidatorItem(rule.type);
    if (!validator || rule.errorStyle !== DataValidationErrorStyle.STOP) return undefined;
    const status = await injector.get(SheetsDataValidationValidatorService).validatorCell(unitId, sheetId, row, column);
    if (status !== DataValidationStatus.INVALID) return undefined;
    const message = validator.getRuleFinalError(rule, { unitId, subUnitId: sheetId, row, col: column });
    return { title: rule.errorTitle || t.refusedEntry(), message };
  }

  async function explain({ title, message }: Refusal, { unitId, sheetId, row, column }: Entry): Promise<void> {
    while (editor.isVisible().visible) {
      await firstValueFrom(editor.visible$.pipe(filter(({ visible }) => !visible)));
      // The grid moves the selection in a later task.
      await pause(0);
    }
    const workbook = api.getActiveWorkbook();
    const sheet = workbook?.getSheetBySheetId(sheetId);
    if (workbook?.getId() !== unitId || !sheet) return;
    workbook.setActiveSheet(sheet);
    cellAt(sheet, row, column).activate();
    // The dialog is shown synchronously. Otherwise, text typed meanwhile would be split between a cell and the dialog.
    await flushSync(() =>
      showDialog((close) => (
        <Dialog
          width={400}
          title={title}
          description={message}
          onClose={() => close()}
          footer={
            <Button variant="primary" onClick={() => close()}>
              {t.ok()}
            </Button>
          }
        />
      )),
    );
  }

  return wrapMethod(injector.get(SheetInterceptorService), "onValidateCell", () => (workbook, sheet, row, column) => {
    const entry = { unitId: workbook.getUnitId(), sheetId: sheet.getSheetId(), row, column };
    const step = history instanceof GridHistory ? history.topOf(entry.unitId) : undefined;
    const judge = async () => {
      const refusal = await refusalOf(entry);
      if (refusal === undefined) return;
      if (step && history instanceof GridHistory) history.undoStep(step);
      told = told.then(() => explain(refusal, entry));
    };
    void judge().catch((error: unknown) => console.warn("[xlsx] an entry could not be checked", error));
    return Promise.resolve(true);
  });
}
