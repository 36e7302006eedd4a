import {
  type DependencyOverride,
  ICommandService,
  IContextService,
  type IDisposable,
  type IMutationInfo,
  type IUndoRedoItem,
  IUndoRedoService,
  IUniverInstanceService,
  LocalUndoRedoService,
  sequenceExecute,
  toDisposable,
  type Univer,
  UniverInstanceType,
} from "@univerjs/core";
import { SetSelectionsOperation } from "@univerjs/sheets";
import type { Disposer } from "./patches.ts";

/** The undo history. It extends the grid's by joining all changes of a command to one step. */
export class GridHistory extends LocalUndoRedoService {
  readonly #joining = new Set<(item: IUndoRedoItem) => void>();
  /** Called with each new step when it is complete, before it is added to the history. */
  readonly joined = new Set<(item: IUndoRedoItem) => void>();

  constructor(instances: IUniverInstanceService, commands: ICommandService, contexts: IContextService) {
    super(instances, commands, contexts);
    // The steps of a closed workbook are removed. They would otherwise apply to another one with the same id.
    const closings = instances.getTypeOfUnitDisposed$(UniverInstanceType.UNIVER_SHEET);
    this.disposeWithMe(closings.subscribe((unit) => this.clearUndoRedo(unit.getUnitId())));
  }

  /** Calls `join` with each new step, to which it may add changes, until the returned function is called. */
  extendEachStep(join: (item: IUndoRedoItem) => void): Disposer {
    this.#joining.add(join);
    return () => void this.#joining.delete(join);
  }

  override pushUndoRedo(item: IUndoRedoItem): void {
    // Empty steps are ignored. Pasting a picture, for example, changes no cells.
    if (item.undoMutations.length + item.redoMutations.length === 0) return;
    for (const join of [...this.#joining, ...this.joined]) join(item);
    const oldest = this._getUndoStack(item.unitID)?.[0];
    super.pushUndoRedo(item);
    if (changesManyRows(item)) this.#long.add(item);
    // The stack is changed directly, since the grid only keeps twenty steps.
    const stack = this._getUndoStack(item.unitID);
    if (oldest && stack?.[0] !== oldest) stack?.unshift(oldest);
    this.#limit(item.unitID);
  }

  #limit(unitId: string): void {
    const stack = this._getUndoStack(unitId) ?? [];
    const isFull = () =>
      stack.length > MAX_HISTORY_STEPS || stack.filter((step) => this.#long.has(step)).length > MAX_LONG_STEPS;
    // No step is removed while several are being joined.
    while (this.#gatherings.size === 0 && isFull()) stack.shift();
    this._updateStatus();
  }

  /** For each call of `joinSteps` that hasn't ended: the steps that existed before. The outermost call comes first. */
  readonly #gatherings = new Set<ReadonlySet<IUndoRedoItem>>();

  /**
   * Joins all changes to one step until the returned function is called, which returns the step. With `into`, they are
   * added to an existing step. Calls can be nested.
   */
  joinSteps(unitId: string, into?: IUndoRedoItem): () => IUndoRedoItem | undefined {
    const earlier = new Set(this._getUndoStack(unitId)?.filter((step) => step !== into));
    this.#gatherings.add(earlier);
    return () => {
      const stack = this._getUndoStack(unitId) ?? [];
      const steps = stack.filter((step) => !earlier.has(step));
      const [first, ...others] = steps;
      if (first && others.length > 0) {
        // The last change is undone first, since rows may have been inserted above cells that were written before.
        first.undoMutations = steps.toReversed().flatMap(({ undoMutations }) => undoMutations);
        first.redoMutations = steps.flatMap(({ redoMutations }) => redoMutations);
        stack.length -= others.length;
        if (others.some((step) => this.#long.has(step))) this.#long.add(first);
      }
      this.#gatherings.delete(earlier);
      this.#limit(unitId);
      return first;
    };
  }

  /** The steps so far of a change that is still being joined. */
  stepsBeingJoined(unitId: string): readonly IUndoRedoItem[] {
    const [earlier] = this.#gatherings;
    return earlier ? (this._getUndoStack(unitId) ?? []).filter((step) => !earlier.has(step)) : [];
  }

  /** Replaces the grid's own joining, which undoes changes in the wrong order and can't be nested. */
  override __tempBatchingUndoRedo(unitId: string): IDisposable {
    return toDisposable(this.joinSteps(unitId));
  }

  /**
   * Makes a change that completely replaces the previous state of something. If it comes directly after `earlier`, both
   * become one step, whose undo leads back to the state before both. Returns the new step.
   */
  renew(unitId: string, earlier: IUndoRedoItem | undefined, change: () => void): IUndoRedoItem | undefined {
    const isLast = earlier !== undefined && this.topOf(unitId) === earlier;
    const before = this.topOf(unitId);
    change();
    const step = this.topOf(unitId);
    if (!step || step === before) return earlier;
    if (isLast) {
      step.undoMutations = earlier.undoMutations;
      // The first change may have created the object, so its redo is kept.
      const first = this.#firstRedos.get(earlier) ?? earlier.redoMutations;
      this.#firstRedos.set(step, first);
      step.redoMutations = [...first, ...step.redoMutations];
      this._getUndoStack(unitId)?.splice(-2, 1);
      this._updateStatus();
    }
    return step;
  }

  readonly #firstRedos = new WeakMap<IUndoRedoItem, IUndoRedoItem["redoMutations"]>();

  readonly #long = new WeakSet<IUndoRedoItem>();

  readonly #takenBack = new WeakSet<IUndoRedoItem>();

  override popUndoToRedo(): void {
    const step = this.pitchTopUndoElement();
    super.popUndoToRedo();
    if (step) this.#takenBack.add(step);
  }

  override popRedoToUndo(): void {
    const step = this.pitchTopRedoElement();
    super.popRedoToUndo();
    if (step) this.#takenBack.delete(step);
  }

  isUndone(step: IUndoRedoItem): boolean {
    return this.#takenBack.has(step);
  }

  stepsOf(unitId: string): ReadonlySet<IUndoRedoItem> {
    return new Set(this._getUndoStack(unitId));
  }

  topOf(unitId: string, without: ReadonlySet<IUndoRedoItem> = new Set()): IUndoRedoItem | undefined {
    return this._getUndoStack(unitId)?.findLast((step) => !without.has(step));
  }

  /**
   * Removes steps that can't be undone or redone any more. "end" also removes all steps beyond it, which depend on that
   * step.
   */
  prune(unitId: string, judge: (item: IUndoRedoItem) => "keep" | "leave out" | "end"): void {
    for (const stack of [this._getUndoStack(unitId), this._getRedoStack(unitId)]) {
      const verdicts = stack?.map(judge) ?? [];
      const end = verdicts.lastIndexOf("end");
      stack?.splice(0, stack.length, ...stack.filter((_, at) => at > end && verdicts[at] === "keep"));
    }
    this._updateStatus();
  }

  /** Undoes a single step, and leaves later ones as they are. */
  undoStep(step: IUndoRedoItem): void {
    const stack = this._getUndoStack(step.unitID);
    if (!stack?.includes(step)) return;
    const later = this.takeOut(step.unitID, (one) => one === step);
    const run = (mutations: readonly IMutationInfo[]) => sequenceExecute([...mutations], this._commandService);
    run([...later.undoMutations, ...withoutSelections(step.undoMutations)]);
    stack.pop();
    run(later.redoMutations);
    later.putBack();
  }

  /**
   * Removes all steps after the last earlier one from the history. The caller has to undo their changes, and to make
   * them again after its own ones.
   */
  takeOut(unitId: string, isEarlier: (step: IUndoRedoItem) => boolean): LaterSteps {
    const stack = this._getUndoStack(unitId) ?? [];
    const later = stack.splice(stack.findLastIndex(isEarlier) + 1);
    return {
      undoMutations: withoutSelections(later.toReversed().flatMap(({ undoMutations }) => undoMutations)),
      redoMutations: withoutSelections(later.flatMap(({ redoMutations }) => redoMutations)),
      putBack: () => {
        stack.push(...later);
        this._updateStatus();
      },
    };
  }
}

interface LaterSteps extends Pick<IUndoRedoItem, "undoMutations" | "redoMutations"> {
  putBack(): void;
}

/** The mutations without changes of the selection, which would end the editing of a cell. */
const withoutSelections = (mutations: readonly IMutationInfo[]) =>
  mutations.filter(({ id }) => id !== SetSelectionsOperation.id);

export const MAX_HISTORY_STEPS = 100;
/** The most long steps in the history, since each can contain a long list twice. */
const MAX_LONG_STEPS = 20;
const MANY_ROWS = 5000;

/** The number of rows in the parameters of a mutation. For a sort, its order is as long as the list. */
const rowsIn = (rows: unknown) => (Array.isArray(rows) ? rows.length : Object.keys(Object(rows)).length);

function changesManyRows({ undoMutations }: IUndoRedoItem): boolean {
  let rows = 0;
  return undoMutations.some(({ params = {} }) => {
    for (const key of ["cellValue", "order", "formulas"]) rows += rowsIn(Reflect.get(params, key));
    return rows > MANY_ROWS;
  });
}

/** An undo step to which changes are added before it is pushed to the history. */
export const emptyStep = (unitID: string): IUndoRedoItem => ({ unitID, redoMutations: [], undoMutations: [] });

export const historyOverride: DependencyOverride = [
  [
    IUndoRedoService,
    {
      useFactory: (instances: IUniverInstanceService, commands: ICommandService, contexts: IContextService) =>
        new GridHistory(instances, commands, contexts),
      deps: [IUniverInstanceService, ICommandService, IContextService],
    },
  ],
];

export function historyOf({ univer }: { readonly univer: Univer }): GridHistory {
  const history = univer.__getInjector().get(IUndoRedoService);
  if (!(history instanceof GridHistory)) throw new Error("The grid keeps no history that a plan can join.");
  return history;
}
