/** The command texts that open a dialog instead of changing the workbook. */

import { type ReactNode, useState } from "react";
import { cellAddress } from "../../../shared/workbook/index.ts";
import { sheetPrefix } from "../../../xlsx-runtime/formulas/index.ts";
import { later, showDialog } from "../../ui-kit/index.ts";
import {
  AllowEditDialog,
  applyNameEdit,
  beginFunction,
  CATEGORY_NAMES,
  ConsolidateDialog,
  changePageSetup,
  consolidate,
  FunctionDialog,
  formatFormFrom,
  GoalSeekDialog,
  GoToDialog,
  goToReference,
  HeaderFooterDialog,
  InsertDeleteDialog,
  LinkDialog,
  listDefinedNames,
  listFunctions,
  loadFormatCellsDialog,
  NameManager,
  PageSetupDialog,
  RemoveDuplicatesDialog,
  RowColSizeDialog,
  readAllowEditRanges,
  readHeaderFooter,
  SeriesDialog,
  SymbolDialog,
  seekGoal,
  setAllowEditRanges,
  setHeaderFooter,
  TabColors,
  TextToColumnsDialog,
} from "../panels/index.ts";
import { activeCellOf, type GridTarget, gridTarget } from "../view/index.ts";
import { insertSymbol } from "./commands/contents.ts";
import { fillSeries } from "./commands/fill-series.ts";
import { inOneStep } from "./commands/one-step.ts";
import { type RibbonHost, ribbonStore } from "./state.ts";

interface Opening {
  /** What stands after the command's colon. */
  readonly argument: string;
  readonly host: RibbonHost;
  readonly target: GridTarget;
  readonly onCommand: (command: string) => void;
  readonly onClose: () => void;
}

const FormatCellsDialog = later(loadFormatCellsDialog);

/** Such as `=Sheet1!$A$1:$C$9`. */
function absoluteReference({ sheet, range }: GridTarget): string {
  const address = range.getA1Notation().replace(/([A-Z]+)(\d+)/g, "$$$1$$$2");
  return `=${sheetPrefix(sheet.getSheetName())}${address}`;
}

const DIALOGS: Readonly<Record<string, (opening: Opening) => ReactNode>> = {
  "format-cells": ({ target, onCommand, onClose }) => (
    <FormatCellsDialog
      start={formatFormFrom(ribbonStore.getState().selectionFormat ?? {})}
      sample={activeCellOf(target).getRawValue() ?? null}
      onCommands={(commands) => inOneStep(target, () => commands.forEach(onCommand))}
      onClose={onClose}
    />
  ),
  "fill-series-open": ({ host, target, onClose }) => (
    <SeriesDialog
      direction={target.range.getWidth() > target.range.getHeight() ? "rows" : "columns"}
      date1904={host.commandContext().lazyWorkbookRef.current?.file.date1904 ?? false}
      fill={(options) => fillSeries(target, options)}
      onClose={onClose}
    />
  ),
  "row-height-open": (dialog) => <RowColSizeDialog axis="row" {...dialog} />,
  "col-width-open": (dialog) => <RowColSizeDialog axis="column" {...dialog} />,
  "insert-cells-open": (dialog) => <InsertDeleteDialog kind="insert" {...dialog} />,
  "delete-cells-open": (dialog) => <InsertDeleteDialog kind="delete" {...dialog} />,
  "link-open": (dialog) => (
    <LinkDialog currentTarget={ribbonStore.getState().selectionFormat?.link ?? null} {...dialog} />
  ),
  "remove-duplicates-open": (dialog) => <RemoveDuplicatesDialog {...dialog} />,
  "text-to-columns-open": (dialog) => <TextToColumnsDialog {...dialog} />,
  "name-manager-open": (dialog) => <Names {...dialog} />,
  "name-define-open": (dialog) => <Names adding {...dialog} />,
  "consolidate-open": ({ host, target, onClose }) => (
    <ConsolidateDialog
      context={host.commandContext()}
      destination={cellAddress(target.range.getRow(), target.range.getColumn())}
      consolidate={(request) => consolidate(host.commandContext(), target, request)}
      onClose={onClose}
    />
  ),
  "goal-seek-open": ({ host, target, onClose }) => (
    <GoalSeekDialog
      context={host.commandContext()}
      formulaCell={ribbonStore.getState().activeCell}
      seek={(request) => seekGoal(host.commandContext(), target, request)}
      onClose={onClose}
    />
  ),
  "insert-function-open": ({ target, argument, onClose }) => (
    <FunctionDialog
      functions={listFunctions(target.runtime)}
      startCategory={CATEGORY_NAMES.find((name) => name === argument)}
      onPick={(name) => beginFunction(target.runtime, name)}
      onClose={onClose}
    />
  ),
  "goto-open": ({ host, onClose }) => (
    <GoToDialog
      names={listDefinedNames(host.commandContext()).names}
      onGoTo={(reference) => goToReference(host.commandContext(), reference)}
      onClose={onClose}
    />
  ),
  "allow-edit-ranges-open": ({ host, target, onClose }) => (
    <AllowEditDialog
      current={readAllowEditRanges(host.commandContext())}
      selection={target.range.getA1Notation()}
      apply={(rows) => setAllowEditRanges(host.commandContext(), rows)}
      onClose={onClose}
    />
  ),
  "page-setup-open": ({ host, onClose }) => (
    <PageSetupDialog
      start={ribbonStore.getState().pageSetup}
      apply={(edit) => changePageSetup(host.commandContext(), edit)}
      onClose={onClose}
    />
  ),
  "header-footer-open": ({ host, onClose }) => (
    <HeaderFooterDialog
      read={() => readHeaderFooter(host.commandContext())}
      apply={(edit) => setHeaderFooter(host.commandContext(), edit)}
      onClose={onClose}
    />
  ),
  "tab-color-open": ({ host, target, ...dialog }) => (
    <TabColors
      tab={host.gridElement()?.querySelector('[data-u-comp="slide-tab-item"][aria-selected="true"]')}
      color={target.sheet.getSheet().getTabColor() || null}
      {...dialog}
    />
  ),
  "symbol-open": ({ host, onClose }) => (
    <SymbolDialog onInsert={(symbol) => insertSymbol(host.commandContext(), symbol)} onClose={onClose} />
  ),
};

function Names({ host, target, adding, onClose }: Opening & { readonly adding?: boolean }) {
  const [context] = useState(host.commandContext);
  return (
    <NameManager
      context={context}
      adding={adding}
      list={() => listDefinedNames(host.commandContext())}
      apply={(edit) => applyNameEdit(host.commandContext(), edit)}
      selection={absoluteReference(target)}
      onClose={onClose}
    />
  );
}

/** True when the text was for a dialog. */
export function routeDialogCommand(command: string, host: RibbonHost): boolean {
  const [, name = "", argument = ""] = /^([^:]*):?(.*)$/s.exec(command) ?? [];
  const draw = Object.hasOwn(DIALOGS, name) ? DIALOGS[name] : undefined;
  if (!draw) return false;
  const target = gridTarget(host.commandContext());
  if (target)
    void showDialog((close) =>
      draw({ host, target, argument, onCommand: (next) => void host.runViewCommand(next), onClose: () => close() }),
    );
  return true;
}
