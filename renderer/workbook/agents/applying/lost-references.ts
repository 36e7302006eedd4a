/** Finds references to cells that a plan has moved or deleted. The agent is warned about these. */
import {
  areaAddress,
  type CellArea,
  cellAddress,
  isSameArea,
  type WorkbookOperation,
} from "../../../../shared/workbook/index.ts";
import {
  BROKEN_REFERENCE,
  countedLines,
  namesLinesByNumber,
  qualifyNames,
  readFormulaReferences,
  readsSpan,
  sheetNameMatches,
  sheetsNamed,
} from "../../../../xlsx-runtime/formulas/index.ts";
import { shownVisuals } from "../../drawings/index.ts";
import { seenNames } from "../../features/index.ts";
import { type FormulaCell, formulaCellsOf, formulaSpeller, tablesOf } from "../../formulas/index.ts";
import { namedSheets } from "../../grid/index.ts";
import { followMoves, mapAreaToCurrent, toCurrentIndex } from "../../journal/index.ts";
import { type CellPlace, MOVES_CELLS, type PlanTarget, placesAfter } from "../../plans/index.ts";
import { chartLabel, formulaLabels, warningsOf } from "./warnings.ts";

const keyOf = ({ sheetId, row, column }: CellPlace) => `${sheetId}!${cellAddress(row, column)}`;

const formulasIn = ({ runtime, workbook }: PlanTarget, isMeant: (formula: string) => boolean) =>
  formulaCellsOf(runtime, workbook, isMeant);

/** The sheets in the order in which formulas count those between two. */
const sheetsInOrder = ({ workbook }: PlanTarget) => namedSheets(workbook).map(({ id, name }) => ({ id, from: name }));

/** Finds the places of cells after the plan. */
type Follow = (places: readonly CellPlace[]) => (CellPlace | undefined)[];
type MovesOn = ReturnType<typeof followMoves>;

const isBroken = (formula: string | undefined): formula is string => formula?.includes(BROKEN_REFERENCE) === true;

/** The names, rules and charts with references to deleted cells, each with the text for the agent. */
function brokenBesideCells({ runtime, workbook, state }: PlanTarget): Map<string, string> {
  const broken = new Map<string, string>();
  for (const name of seenNames(runtime, workbook))
    if (isBroken(name.getFormulaOrRefString())) broken.set(`name ${name.getName()}`, `the name ${name.getName()}`);
  for (const sheet of workbook.getSheets()) {
    const [id, name] = [sheet.getSheetId(), sheet.getSheetName()];
    // Rules can extend beyond the rows and columns that the grid shows, for which it has no ranges.
    for (const {
      rule: {
        uid,
        formula1,
        formula2,
        ranges: [area],
      },
    } of sheet.getDataValidations())
      if (area && [formula1, formula2].some(isBroken))
        broken.set(`${id} ${uid}`, `the validation of ${name}!${areaAddress(area)}`);
    for (const {
      cfId,
      ranges: [area],
      rule,
    } of sheet.getConditionalFormattingRules())
      if (area && isBroken(JSON.stringify(rule)))
        broken.set(`${id} ${cfId}`, `the conditional format of ${name}!${areaAddress(area)}`);
    for (const visual of shownVisuals(state, id))
      if (visual.chart?.series.some(({ valuesRef, categoriesRef }) => [valuesRef, categoriesRef].some(isBroken)))
        broken.set(visual.id, chartLabel(visual, name));
  }
  return broken;
}

/**
 * Reads formulas before the plan and again after it. The returned function finds those to which the condition applies.
 */
function watchFormulas<Read extends FormulaCell>(follow: Follow, read: () => readonly Read[]) {
  const before = read();
  const places = follow(before);
  return (isMeant: (before: Read, now: Read) => boolean): Read[] => {
    const after = new Map(before.length > 0 ? read().map((formula) => [keyOf(formula), formula]) : []);
    return before.flatMap((formula, at) => {
      const place = places[at];
      const now = place && after.get(keyOf(place));
      return now && isMeant(formula, now) ? now : [];
    });
  };
}

/** Finds formulas that refer to a row or column by its number within a range, which may have changed. */
function watchCountedLines(target: PlanTarget, follow: Follow, movesOn: MovesOn) {
  const { workbook, state } = target;
  const sheets = namedSheets(workbook);
  const idOf = (qualifier: string) => sheets.find(({ name }) => sheetNameMatches(qualifier, name))?.id ?? "";
  const found = watchFormulas(follow, () => {
    const spellOut = formulaSpeller(workbook, state);
    return formulasIn(target, namesLinesByNumber).map((cell) => ({
      ...cell,
      lines: countedLines(spellOut(cell.formula, cell)).map(({ qualifier, ...line }) => ({
        ...line,
        sheetId: qualifier ? idOf(qualifier) : cell.sheetId,
      })),
    }));
  });
  return () =>
    found(({ lines }, now) =>
      lines.some(({ axis, index, sheetId }, at) => {
        const line = now.lines[at];
        return line !== undefined && toCurrentIndex(movesOn(sheetId), axis, index) !== line.index;
      }),
    );
}

/**
 * Finds formulas that read the same cells of several sheets, some of which have moved. Such a reference follows once all
 * of its sheets have had the same change.
 */
function watchSpans(target: PlanTarget, follow: Follow, movesOn: MovesOn) {
  const found = watchFormulas(follow, () => formulasIn(target, readsSpan));
  return () => {
    const sheets = sheetsInOrder(target);
    const isMoved = (id: string, area: CellArea) => {
      const now = mapAreaToCurrent(movesOn(id), area);
      return !now || !isSameArea(now, area);
    };
    return found(
      ({ formula }, now) =>
        now.formula === formula &&
        readFormulaReferences(formula).some(
          ({ qualifier = "", area }) =>
            qualifier.includes(":") && sheetsNamed(qualifier, sheets).some(({ id }) => isMoved(id, area)),
        ),
    );
  };
}

/** Finds formulas that read a span of sheets to or from which the plan has moved a sheet. */
function watchSheetsOfSpans(target: PlanTarget, follow: Follow) {
  const found = watchFormulas(follow, () => {
    const sheets = sheetsInOrder(target);
    return formulasIn(target, readsSpan).map((cell) => ({
      ...cell,
      spans: readFormulaReferences(cell.formula).map(({ qualifier = "" }) =>
        sheetsNamed(qualifier, sheets)
          .map(({ id }) => id)
          .sort()
          .join(),
      ),
    }));
  });
  return () => found(({ spans }, now) => spans.join(";") !== now.spans.join(";"));
}

/** Finds formulas that use a name which the plan has deleted. */
function readersOfGoneNames(target: PlanTarget, operations: readonly WorkbookOperation[]): string[] {
  const gone = new Set(
    operations.flatMap((op) =>
      op.op === "delete_defined_name" && !target.workbook.getDefinedName(op.name) ? op.name.toLowerCase() : [],
    ),
  );
  if (gone.size === 0) return [];
  const meaningOf = (name: string) => (gone.has(name.toLowerCase()) ? BROKEN_REFERENCE : undefined);
  return formulaLabels(formulasIn(target, (formula) => qualifyNames(formula, "Sheet1", meaningOf) !== formula));
}

/** Called before the plan is carried out. The returned function gives the warnings afterwards. */
export function watchReferences(target: PlanTarget, operations: readonly WorkbookOperation[]): () => string[] {
  const deletes = operations.some(({ op }) => op.startsWith("delete_"));
  const movesSheets = operations.some(({ op }) => op === "move_sheet");
  if (!deletes && !movesSheets && !operations.some(({ op }) => MOVES_CELLS.test(op))) return () => [];
  const surroundings = { sheets: namedSheets(target.workbook), tables: tablesOf(target.state) };
  const follow = (places: readonly CellPlace[]) => placesAfter(operations, places, surroundings);
  const movesOn = followMoves(target.state.editJournal);
  const countedElsewhere = watchCountedLines(target, follow, movesOn);
  const partlyMoved = watchSpans(target, follow, movesOn);
  const ofOtherSheets = movesSheets ? watchSheetsOfSpans(target, follow) : () => [];
  const known = new Set(follow(formulasIn(target, isBroken)).flatMap((place) => (place ? keyOf(place) : [])));
  const knownBeside = brokenBesideCells(target);
  return () => {
    const lost = formulasIn(target, isBroken).filter((place) => !known.has(keyOf(place)));
    const lostBeside = [...brokenBesideCells(target)].flatMap(([key, label]) => (knownBeside.has(key) ? [] : label));
    return [
      ...warningsOf(
        formulaLabels(lost),
        "These formulas used cells that are gone now, and show #REF!, as does what is computed from them. Mend them",
      ),
      ...warningsOf(
        readersOfGoneNames(target, operations),
        "These formulas use a name that is gone, and show #NAME?. Mend them, or define the name again",
      ),
      ...warningsOf(lostBeside, "These referred to cells that are gone now. Mend them"),
      ...warningsOf(
        formulaLabels(countedElsewhere()),
        "These name a row or column by its number in a range, which is another one now. Mend them",
      ),
      ...warningsOf(
        formulaLabels(partlyMoved()),
        "These read the same cells of several sheets, which have moved on some of them only. Change the others alike, then check these, and mend them if they still read other cells",
      ),
      ...warningsOf(
        formulaLabels(ofOtherSheets()),
        "These cover all sheets between two, which are others now that a sheet has moved. Mend them if they should cover the same as before",
      ),
    ];
  };
}
