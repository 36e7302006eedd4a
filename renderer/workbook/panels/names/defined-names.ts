/** The workbook's defined names: read from the grid, changed through it, and checked afterwards. */
import type { FWorkbook } from "@univerjs/sheets/facade";
import { soundFormula } from "../../../../xlsx-runtime/formulas/index.ts";
import { defineMessages, wordsFor } from "../../../ui-kit/index.ts";
import { defineName, nameReference, seenNames, withAbsoluteReferences } from "../../features/index.ts";
import { formulaObjection } from "../../formulas/index.ts";
import { namedSheets } from "../../grid/index.ts";
import { ownNamesOfSheets } from "../../journal/index.ts";
import { isWorkbookBusy, type ViewCommandContext } from "../../view/index.ts";

const t = defineMessages({
  appScopeWorkbook: ["工作簿", "Workbook"],
  appApplyTxFailed: ["工作簿正忙，请稍后再试。", "The workbook is busy. Try again in a moment."],
  appNamesNeedFile: ["请先打开一个工作簿文件，再管理名称。", "Open a workbook file before managing its names."],
  appNameApplyFailed: [
    "无法更改名称。请检查名称和引用位置。",
    "The name could not be changed. Check it and its reference.",
  ],
  appNameGone: ["这个名称已经不存在了。", "This name no longer exists."],
  appNamesUpdated: ["名称已更新。", "The names are updated."],
});

export interface DefinedNameEntry {
  readonly name: string;
  readonly ref: string;
  /** Null for a name that all sheets know. */
  readonly scopeSheetId: string | null;
  readonly scopeLabel: string;
}

export interface DefinedNamesList {
  readonly names: readonly DefinedNameEntry[];
  readonly sheets: readonly { readonly id: string; readonly name: string }[];
  readonly activeSheetId: string | null;
}

export type NameEdit =
  | { readonly kind: "add"; readonly name: string; readonly ref: string; readonly sheetId: string | null }
  | {
      readonly kind: "update";
      readonly name: string;
      readonly ref: string;
      readonly originalName: string;
      readonly scopeSheetId: string | null;
    }
  | { readonly kind: "remove"; readonly name: string; readonly scopeSheetId: string | null };

type GridName = ReturnType<FWorkbook["getDefinedNames"]>[number];

const withoutEquals = (reference: string) => reference.trim().replace(/^=/, "");

const scopeOf = (name: GridName) => (name.isWorkbookScope() ? null : (name.getLocalSheetId() ?? null));

function activeWorkbook({ gridRef }: ViewCommandContext): FWorkbook | undefined {
  return gridRef.current?.api.getActiveWorkbook() ?? undefined;
}

export function listDefinedNames(context: ViewCommandContext): DefinedNamesList {
  const workbook = activeWorkbook(context);
  const runtime = context.gridRef.current;
  if (!runtime || !workbook) return { names: [], sheets: [], activeSheetId: null };
  const sheets = namedSheets(workbook);
  const names = seenNames(runtime, workbook).map((entry) => {
    const scopeSheetId = scopeOf(entry);
    const scopeLabel =
      scopeSheetId === null
        ? t.appScopeWorkbook()
        : (sheets.find(({ id }) => id === scopeSheetId)?.name ?? scopeSheetId);
    return { name: entry.getName(), ref: entry.getFormulaOrRefString(), scopeSheetId, scopeLabel };
  });
  const lazy = context.lazyWorkbookRef.current;
  // The grid has only the names with the whole workbook as their scope.
  for (const { name, formula, sheetId, sheetName, hidden } of lazy ? ownNamesOfSheets(lazy) : [])
    if (!hidden) names.push({ name, ref: formula, scopeSheetId: sheetId, scopeLabel: sheetName });
  return { names, sheets, activeSheetId: workbook.getActiveSheet()?.getSheetId() ?? null };
}

/** Adds, changes or removes a defined name. Returns an error message, or null. */
export function applyNameEdit(context: ViewCommandContext, edit: NameEdit): string | null {
  if (isWorkbookBusy(context)) return t.appApplyTxFailed();
  const workbook = activeWorkbook(context);
  const runtime = context.gridRef.current;
  if (!runtime || !workbook || !context.lazyWorkbookRef.current) return t.appNamesNeedFile();
  const written = edit.kind === "remove" ? "" : edit.ref.trim();
  const objection = written && formulaObjection(written);
  if (objection) return objection;
  const typed = withoutEquals(soundFormula(written) ?? written);
  const find = (name: string, scope: string | null) =>
    workbook.getDefinedNames().find((entry) => entry.getName() === name && scopeOf(entry) === scope);
  const former =
    edit.kind === "update" ? find(edit.originalName, edit.scopeSheetId)?.getFormulaOrRefString() : undefined;
  // A new reference becomes absolute. One that the person hasn't changed stays relative if it was.
  const ref = former !== undefined && withoutEquals(former) === typed ? typed : withAbsoluteReferences(typed);
  try {
    if (edit.kind === "add") {
      // Files can have names for a single sheet, but a save can't write new ones.
      if (edit.sheetId !== null) return t.appNameApplyFailed();
      defineName(runtime, workbook, edit.name, nameReference(ref));
    } else {
      const entry = find(edit.kind === "update" ? edit.originalName : edit.name, edit.scopeSheetId);
      if (!entry) return t.appNameGone();
      if (edit.kind === "remove") entry.delete();
      else {
        if (edit.name !== edit.originalName) entry.setName(edit.name);
        entry.setRef(nameReference(ref));
      }
    }
    const result = find(edit.name, edit.kind === "add" ? null : edit.scopeSheetId);
    const isDone =
      edit.kind === "remove"
        ? result === undefined
        : result !== undefined && withoutEquals(result.getFormulaOrRefString()) === ref;
    if (!isDone) return t.appNameApplyFailed();
  } catch (error) {
    return wordsFor(error, t.appNameApplyFailed());
  }
  context.setMessage(t.appNamesUpdated());
  return null;
}
