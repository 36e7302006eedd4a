/**
 * Makes commands work correctly on sheets that aren't visible. When cells move, the grid adjusts formulas, names,
 * rules, filters and merged cells as if the command concerned the visible sheet. Agents and some commands also change
 * other sheets.
 */
import {
  type DisposableCollection,
  type ICommandInfo,
  ICommandService,
  type IDisposable,
  type IRange,
  IUniverInstanceService,
  UniverInstanceType,
  type Workbook,
} from "@univerjs/core";
import { MergeCellController, type RefRangeService, SheetInterceptorService } from "@univerjs/sheets";
import { getOrCreate } from "../../../shared/index.ts";
import { type Disposer, inReverse, whenSheetsStart, wrapMethod } from "./patches.ts";
import type { GridRuntime } from "./runtime.ts";

interface Place {
  readonly unitId: string;
  readonly subUnitId: string;
}

function placeIn(params: object | undefined): Place | undefined {
  const { unitId, subUnitId } = (params ?? {}) as Partial<Place>;
  return unitId && subUnitId ? { unitId, subUnitId } : undefined;
}

/** Runs `act` while the command's own sheet is returned as the active one. */
export function onCommandedSheet<Result>(
  { univer }: Pick<GridRuntime, "univer">,
  command: Readonly<ICommandInfo>,
  act: () => Result,
): Result {
  const { unitId, subUnitId } = placeIn(command.params) ?? {};
  const workbooks = univer.__getInjector().get(IUniverInstanceService);
  const workbook = unitId ? workbooks.getUnit<Workbook>(unitId, UniverInstanceType.UNIVER_SHEET) : undefined;
  const sheet = subUnitId && workbook?.getSheetBySheetId(subUnitId);
  if (!workbook || !sheet || workbook.getActiveSheet() === sheet) return act();
  const restore = wrapMethod(workbook, "getActiveSheet", () => () => sheet);
  try {
    return act();
  } finally {
    restore();
  }
}

export function followCommandedSheets(runtime: Pick<GridRuntime, "univer">): Disposer {
  return whenSheetsStart(runtime, () => inReverse([nameCommandedSheets(runtime), followMergesOfAllSheets(runtime)]));
}

function nameCommandedSheets(runtime: Pick<GridRuntime, "univer">): Disposer {
  const injector = runtime.univer.__getInjector();
  const interceptors = injector.get(SheetInterceptorService);
  const commands = injector.get(ICommandService);
  /** Adds the sheet to a command, since some only pass on their range. */
  const withPlace = (info: ICommandInfo): ICommandInfo => {
    const running = Reflect.get(commands, "_commandExecutionStack") as readonly ICommandInfo[];
    const place = placeIn(info.params) ?? placeIn(running.at(-1)?.params);
    return place ? { ...info, params: { ...place, ...info.params } } : info;
  };
  return inReverse(
    (["onCommandExecute", "afterCommandExecute"] as const).map((name) =>
      wrapMethod(interceptors, name, (own: SheetInterceptorService["onCommandExecute"]) => (info) => {
        const command = withPlace(info);
        return onCommandedSheet(runtime, command, () => own(command));
      }),
    ),
  );
}

/** The private methods of the grid's controller for merged cells. */
interface MergeFollowers {
  disposableCollection: Pick<DisposableCollection, "dispose" | "add">;
  _refRangeService: Pick<RefRangeService, "registerRefRange">;
}

/**
 * Keeps the listeners for merged cells of all sheets. The grid removes those of other sheets whenever it adds
 * some.
 */
function followMergesOfAllSheets({ univer }: Pick<GridRuntime, "univer">): Disposer {
  const merges = univer.__getInjector().get(MergeCellController) as unknown as MergeFollowers;
  const { disposableCollection, _refRangeService: ranges } = merges;
  const following = new Map<string, Set<IDisposable>>();
  /** Whether the next range is the first one of a sheet. Only then, the grid removes the previous listeners. */
  let begins = true;
  merges.disposableCollection = {
    dispose() {
      begins = true;
    },
    add: (follower) => follower as ReturnType<DisposableCollection["add"]>,
  };
  merges._refRangeService = {
    registerRefRange(range: IRange, follow, unitId, sheetId) {
      const own = getOrCreate(following, `${unitId} ${sheetId}`, () => new Set());
      if (begins) {
        for (const follower of own) follower.dispose();
        own.clear();
      }
      begins = false;
      const follower = ranges.registerRefRange(range, follow, unitId, sheetId);
      own.add(follower);
      return follower;
    },
  };
  return () => {
    merges.disposableCollection = disposableCollection;
    merges._refRangeService = ranges;
  };
}
