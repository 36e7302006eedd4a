import type { GridRuntime, InstallPermit, LeaseRecord } from "../grid/index.ts";
import type { LazyWorkbook } from "../view/index.ts";

/** Exclusive access to the workbook and the grid. */
interface HeldPermit {
  /** Whether the workbook and the grid are still as they were when the permit was given. */
  unchanged(): boolean;
  release(): void;
}

/**
 * Requests exclusive access. It is refused while another task is running, or if the workbook has another revision than
 * expected.
 */
export function requestInstallPermit(
  runtime: GridRuntime,
  lazy: LazyWorkbook,
  expectedRevision: number,
  second?: LazyWorkbook,
): HeldPermit | undefined {
  const books = second ? [lazy, second] : [lazy];
  const leases = [...books.map(({ lease }) => lease), runtime.lease];
  const isTaken = ({ permit, backgroundClose, users, loads }: LeaseRecord) =>
    permit || backgroundClose || users || loads;
  if (books.some((book) => book.disposed || book.lease.reload)) return undefined;
  if (lazy.lease.revision !== expectedRevision || leases.some(isTaken)) return undefined;
  const permit: InstallPermit = { invalidated: false, waiters: new Set() };
  const granted = leases.map((lease) => ({ lease, revision: lease.revision }));
  for (const lease of leases) lease.permit = permit;
  let released = false;
  return {
    unchanged: () =>
      !released &&
      !permit.invalidated &&
      !books.some((book) => book.disposed) &&
      granted.every(
        ({ lease, revision }) =>
          lease.permit === permit && lease.revision === revision && lease.users === 0 && lease.loads === 0,
      ),
    release() {
      if (released) return;
      released = true;
      for (const lease of leases) if (lease.permit === permit) delete lease.permit;
      const waiters = [...permit.waiters];
      permit.waiters.clear();
      for (const wake of waiters) wake();
    },
  };
}
