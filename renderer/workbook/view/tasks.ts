/**
 * Runs asynchronous tasks on the shown workbook. They are counted, and can check whether the workbook is still shown.
 */
import type { LeaseRecord } from "../grid/index.ts";
import { isSameWorkbook } from "./shown-workbook.ts";
import type { ViewContext, WorkbookTask } from "./view-context.ts";

/** The kind of a task. A "load" only loads contents of the file. */
type TaskKind = "use" | "load";

function leasesOf({ gridRef, lazyWorkbookRef }: ViewContext): LeaseRecord[] {
  return [lazyWorkbookRef.current?.lease, gridRef.current?.lease].filter((lease) => lease !== undefined);
}

/** Whether no task can start, because the workbook is being loaded, closed or reloaded. */
export function isWorkbookBusy(view: ViewContext): boolean {
  return leasesOf(view).some((lease) => lease.permit || lease.backgroundClose || lease.reload);
}

/** Waits until nobody has exclusive access to the workbook. */
export async function untilFree(view: ViewContext): Promise<void> {
  for (;;) {
    const hold = leasesOf(view)
      .map(({ permit, backgroundClose }) => permit ?? backgroundClose)
      .find(Boolean);
    if (!hold) return;
    await new Promise<void>((resolve) => hold.waiters.add(resolve));
  }
}

export async function runWorkbookTask<Result>(
  view: ViewContext,
  task: (context: WorkbookTask) => Result | Promise<Result>,
  kind: TaskKind = "use",
): Promise<Result> {
  await untilInstalled(view);
  const runtime = view.gridRef.current;
  if (!runtime) throw new Error("The grid is not ready.");
  const leases = leasesOf(view);
  if (leases.some((lease) => lease.backgroundClose)) throw new Error("The workbook is being closed.");
  const state = view.lazyWorkbookRef.current;
  const workbook = runtime.api.getActiveWorkbook() ?? undefined;
  const counter = kind === "load" ? "loads" : "users";
  for (const lease of leases) {
    lease[counter]++;
    // A load that was prepared before has to check its conditions again, even if this task has ended by then.
    if (kind === "use") lease.revision++;
  }
  try {
    return await task({
      state,
      runtime,
      workbook,
      isCurrent: () =>
        view.gridRef.current === runtime &&
        view.lazyWorkbookRef.current === state &&
        state?.disposed !== true &&
        isSameWorkbook(workbook, runtime.api.getActiveWorkbook() ?? undefined),
    });
  } finally {
    for (const lease of leases) {
      lease[counter]--;
      if (isIdle(lease)) {
        for (const wake of idleWaiters.get(lease) ?? []) wake();
        idleWaiters.delete(lease);
      }
    }
  }
}

async function untilInstalled(view: ViewContext): Promise<void> {
  for (;;) {
    const permit = leasesOf(view).find((lease) => lease.permit)?.permit;
    if (!permit) return;
    await new Promise<void>((resolve) => permit.waiters.add(resolve));
  }
}

const idleWaiters = new WeakMap<LeaseRecord, (() => void)[]>();
const isIdle = (lease: LeaseRecord) => lease.users === 0 && lease.loads === 0;

/** Waits until none of these has running tasks. */
export async function untilIdle(leases: readonly LeaseRecord[]): Promise<void> {
  for (let busy = leases.find((lease) => !isIdle(lease)); busy; busy = leases.find((lease) => !isIdle(lease))) {
    const lease = busy;
    await new Promise<void>((resolve) => {
      idleWaiters.set(lease, [...(idleWaiters.get(lease) ?? []), resolve]);
    });
  }
}
