import { FormulaCalculationSessionService, TriggerCalculationController } from "@univerjs/sheets-formula";
import { pause } from "../../../shared/index.ts";
import type { GridRuntime } from "../grid/index.ts";
import type { LazyWorkbook } from "../view/index.ts";

const PATIENCE_MS = 30_000;

/**
 * Waits for the results of recent changes before cells are read. Returns false if no results have arrived. A
 * calculation for another reason than a change may start a little later, which `isExpected` announces.
 */
export async function settleFormulas(
  { univer }: GridRuntime,
  { formulaMode }: Pick<LazyWorkbook, "formulaMode">,
  isExpected = false,
): Promise<boolean> {
  if (!formulaMode) return false;
  const injector = univer.__getInjector();
  const calculations = injector.get(FormulaCalculationSessionService);
  const changes: unknown = Reflect.get(injector.get(TriggerCalculationController), "_waitingCommandQueue");
  const isComing = isExpected || (Array.isArray(changes) && changes.length > 0);
  const before = calculations.state;
  // A calculation that takes longer continues in the background.
  await calculations.waitForLatestApplied(PATIENCE_MS, isComing ? undefined : 0).catch(() => {});
  return calculations.state !== before;
}

/** The longest time between an entry and the start of its calculation. */
const BEGINS_WITHIN_MS = 150;
const LOOKS_EVERY_MS = 500;
/** After this many checks without progress, the engine counts as hanging. */
const MAX_SILENT_LOOKS = 40;
/** The longest time to wait. Each further entry restarts a long calculation, so it might never end. */
const MAX_MS = 120_000;

const LOADING_LOOK_MS = 50;

/** Whether a calculation will start after the file is loaded completely. */
const isComing = (lazy: LazyWorkbook) => lazy.formulaMode && !lazy.disposed && lazy.lease.loads > 0;

/**
 * Waits until the file is loaded and computed, for saving and printing right after it was opened or a cell was edited.
 * Returns false if there are no results after all. `tell` is called with the progress from 0 to 1.
 */
export async function settleLastEntry(
  { univer }: GridRuntime,
  lazy: LazyWorkbook | undefined,
  tell: (computed: number) => void = () => {},
  maxMs = MAX_MS,
): Promise<boolean> {
  const deadline = performance.now() + maxMs;
  for (let looks = 1; lazy && isComing(lazy); looks++) {
    if (performance.now() > deadline) return false;
    if ((looks * LOADING_LOOK_MS) % LOOKS_EVERY_MS === 0) tell(0);
    await pause(LOADING_LOOK_MS);
  }
  const calculations = univer.__getInjector().get(FormulaCalculationSessionService);
  const outcome = calculations.waitForLatestApplied(undefined, BEGINS_WITHIN_MS).then(
    () => true,
    () => false,
  );
  let latest = calculations.state.id;
  // Checks are counted instead of time, since a page that was blocked for long must not count as a silent engine.
  for (let silent = 0; silent < MAX_SILENT_LOOKS; ) {
    const before = calculations.state;
    const known = await Promise.race([outcome, pause(LOOKS_EVERY_MS)]);
    if (known !== undefined) return known;
    const { progress, id } = calculations.state;
    if (performance.now() < deadline) latest = id;
    else if (id !== latest) return false;
    silent = calculations.state === before ? silent + 1 : 0;
    const all = progress ? progress.totalFormulasToCalculate + progress.totalArrayFormulasToCalculate : 0;
    const done = progress ? progress.completedFormulasCount + progress.completedArrayFormulasCount : 0;
    tell(all > 0 ? Math.min(1, done / all) : 0);
  }
  return false;
}
