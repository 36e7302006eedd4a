/** Finds references to cells that a plan has moved or deleted. The agent is warned about these. */
import { type CellArea, cellAddress, isSameArea, type WorkbookOperation } from "../../../../shared/workbook/index.ts";
import {
  BROKEN_REFERENCE,
  type CountedLine,
  countedLines,
  countsLines,
  readFormulaReferences,
  readsSpan,
  sheetNameMatches,
  sheetsNamed,
} from "../../../../xlsx-runtime/formulas/index.ts";
import { shownVisuals } from "../../drawings/index.ts";
import { seenNames } from "../../features/index.ts";
import { type FormulaCell, formulaCellsOf, formulaSpeller, tablesOf } from "../../formulas/index.ts";
import { mapAreaToCurrent, toCurrentIndex } from "../../journal/index.ts";
import { type CellPlace, MOVES_CELLS, type PlanTarget, placesAfter } from "../../plans/index.ts";
import { labelOf, told } from "./warnings.ts";

interface Formula extends CellPlace, FormulaCell {}

const keyOf = ({ sheetId, row, column }: CellPlace) => `${sheetId}!${cellAddress(row, column)}`;

function formulasIn({ runtime, workbook }: PlanTarget, isMeant: (formula: string) => boolean): Formula[] {
  const ids = new Map(workbook.getSheets().map((sheet) => [sheet.getSheetName(), sheet.getSheetId()]));
  return formulaCellsOf(runtime, workbook, isMeant).map((cell) => ({
    ...cell,
    sheetId: ids.get(cell.sheetName) ?? "",
  }));
}

const isBroken = (formula: string | undefined): formula is string => formula?.includes(BROKEN_REFERENCE) === true;

/** The names, rules and charts with references to deleted cells, each with the text for the agent. */
function brokenBesideCells({ runtime, workbook, state }: PlanTarget): Map<string, string> {
  const broken = new Map<string, string>();
  for (const name of seenNames(runtime, workbook))
    if (isBroken(name.getFormulaOrRefString())) broken.set(`name ${name.getName()}`, `the name ${name.getName()}`);
  for (const sheet of workbook.getSheets()) {
    const [id, name] = [sheet.getSheetId(), sheet.getSheetName()];
    for (const validation of workbook.getSheetBySheetId(id)?.getDataValidations() ?? []) {
      const { uid, formula1, formula2 } = validation.rule;
      const [range] = validation.getRanges();
      if (range && [formula1, formula2].some(isBroken))
        broken.set(`${id} ${uid}`, `the validation of ${name}!${range.getA1Notation()}`);
    }
    for (const {
      cfId,
      ranges: [range],
      rule,
    } of sheet.getConditionalFormattingRules())
      if (range && isBroken(JSON.stringify(rule)))
        broken.set(`${id} ${cfId}`, `the conditional format of ${name}!${sheet.getRange(range).getA1Notation()}`);
    for (const { id: visual, chart, name: ownName } of shownVisuals(state, id))
      if (chart?.series.some(({ valuesRef, categoriesRef }) => [valuesRef, categoriesRef].some(isBroken)))
        broken.set(visual, `the chart "${chart.title || ownName || visual}" on ${name}`);
  }
  return broken;
}

/** Finds formulas that refer to a row or column by its number within a range, which may have changed. */
function watchCountedLines(target: PlanTarget, follow: (places: readonly Formula[]) => (CellPlace | undefined)[]) {
  const { workbook, state } = target;
  const idOf = (name: string) =>
    workbook
      .getSheets()
      .find((sheet) => sheetNameMatches(name, sheet.getSheetName()))
      ?.getSheetId() ?? "";
  const read = () => {
    const spellOut = formulaSpeller(workbook, state);
    return formulasIn(target, countsLines).map((cell) => ({ cell, lines: countedLines(spellOut(cell.formula, cell)) }));
  };
  const { structuralOps } = state.editJournal;
  const moves = new Map([...structuralOps].map(([id, { length }]) => [id, length]));
  const before = read().map(({ cell, lines }) => ({
    cell,
    lines: lines.map((line) => ({ ...line, sheetId: line.qualifier ? idOf(line.qualifier) : cell.sheetId })),
  }));
  const places = follow(before.map(({ cell }) => cell));
  const isElsewhere = ({ axis, index, sheetId }: CountedLine & { sheetId: string }, now: CountedLine | undefined) => {
    const later = (structuralOps.get(sheetId) ?? []).slice(moves.get(sheetId) ?? 0);
    return now !== undefined && toCurrentIndex(later, axis, index) !== now.index;
  };
  return () => {
    const after = new Map(before.length > 0 ? read().map((one) => [keyOf(one.cell), one]) : []);
    return before.flatMap(({ lines }, at) => {
      const place = places[at];
      const now = place && after.get(keyOf(place));
      return now && lines.some((line, which) => isElsewhere(line, now.lines[which])) ? labelOf(now.cell) : [];
    });
  };
}

/**
 * Finds formulas that read the same cells of several sheets, some of which have moved. Such a reference follows once all
 * of its sheets have had the same change.
 */
function watchSpans(target: PlanTarget, follow: (places: readonly Formula[]) => (CellPlace | undefined)[]) {
  const { workbook, state } = target;
  const { structuralOps } = state.editJournal;
  const moves = new Map([...structuralOps].map(([id, { length }]) => [id, length]));
  const before = formulasIn(target, readsSpan);
  const places = follow(before);
  return () => {
    const sheets = workbook.getSheets().map((sheet) => ({ id: sheet.getSheetId(), from: sheet.getSheetName() }));
    const isMoved = (id: string, area: CellArea) => {
      const now = mapAreaToCurrent((structuralOps.get(id) ?? []).slice(moves.get(id) ?? 0), area);
      return !now || !isSameArea(now, area);
    };
    const readsMoved = (formula: string) =>
      readFormulaReferences(formula).some(
        ({ qualifier = "", area }) =>
          qualifier.includes(":") && sheetsNamed(qualifier, sheets).some(({ id }) => isMoved(id, area)),
      );
    const after = new Map(before.length > 0 ? formulasIn(target, readsSpan).map((cell) => [keyOf(cell), cell]) : []);
    return before.flatMap(({ formula }, at) => {
      const place = places[at];
      const now = place && after.get(keyOf(place));
      return now?.formula === formula && readsMoved(formula) ? labelOf(now) : [];
    });
  };
}

/** Called before the plan is carried out. The returned function gives the warnings afterwards. */
export function watchReferences(target: PlanTarget, operations: readonly WorkbookOperation[]): () => string[] {
  const deletes = operations.some(({ op }) => op.startsWith("delete_"));
  if (!deletes && !operations.some(({ op }) => MOVES_CELLS.test(op))) return () => [];
  const sheets = target.workbook.getSheets().map((sheet) => ({ id: sheet.getSheetId(), name: sheet.getSheetName() }));
  const surroundings = { sheets, tables: tablesOf(target.state) };
  const follow = (places: readonly CellPlace[]) => placesAfter(operations, places, surroundings);
  const countedElsewhere = watchCountedLines(target, follow);
  const partlyMoved = watchSpans(target, follow);
  const known = new Set(follow(formulasIn(target, isBroken)).flatMap((place) => (place ? keyOf(place) : [])));
  const knownBeside = brokenBesideCells(target);
  return () => {
    const lost = formulasIn(target, isBroken).filter((place) => !known.has(keyOf(place)));
    const lostBeside = [...brokenBesideCells(target)].flatMap(([key, label]) => (knownBeside.has(key) ? [] : label));
    return [
      ...told(
        lost.map(labelOf),
        "These formulas used cells that are gone now, and show #REF!, as does what is computed from them. Mend them",
      ),
      ...told(lostBeside, "These referred to cells that are gone now. Mend them"),
      ...told(
        countedElsewhere(),
        "These name a row or column by its number in a range, which is another one now. Mend them",
      ),
      ...told(
        partlyMoved(),
        "These read the same cells of several sheets, which have moved on some of them only. Change the others alike, then check these, and mend them if they still read other cells",
      ),
    ];
  };
}
