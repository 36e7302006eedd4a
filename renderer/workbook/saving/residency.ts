/** Exclusive access to the workbook while the host closes it in the background. */
import type { ResidencyClaim } from "../grid/index.ts";
import { rememberShownWorkbook, type ViewContext } from "../view/index.ts";

export interface HeldResidency {
  isCurrent(): boolean;
  release(): void;
}

/** Claims the workbook. Undefined if another task is using it, if it is being loaded, or if it is already claimed. */
export function claimResidency(view: ViewContext, attemptId: string): HeldResidency | undefined {
  const [runtime, state] = [view.gridRef.current, view.lazyWorkbookRef.current];
  if (!runtime || !state || state.disposed) return undefined;
  const shown = rememberShownWorkbook(view);
  const leases = [state.lease, runtime.lease];
  const isUsed = () => leases.some(({ users, loads, transitions }) => users + loads + transitions > 0);
  if (!shown.isCurrent() || isUsed() || leases.some(({ backgroundClose, permit }) => backgroundClose || permit))
    return undefined;
  const claim: ResidencyClaim = { attemptId, waiters: new Set() };
  for (const lease of leases) lease.backgroundClose = claim;
  let released = false;
  return {
    isCurrent: () =>
      !released &&
      !state.disposed &&
      shown.isCurrent() &&
      !isUsed() &&
      leases.every(({ backgroundClose }) => backgroundClose === claim),
    release() {
      if (released) return;
      released = true;
      for (const lease of leases) if (lease.backgroundClose === claim) delete lease.backgroundClose;
      for (const wake of claim.waiters) wake();
    },
  };
}
