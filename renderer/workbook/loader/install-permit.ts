import type { GridRuntime, InstallPermit, LeaseRecord } from "../grid/index.ts";
import type { LazyWorkbook } from "../view/index.ts";

/** The workbook and the grid to oneself, while nobody else asks for them. */
interface HeldPermit {
  /** False as soon as anything happened that the install did not count on. */
  unchanged(): boolean;
  release(): void;
}

/** Refused while anyone works on them, or when the workbook is not at the expected revision any more. */
export function requestInstallPermit(
  runtime: GridRuntime,
  lazy: LazyWorkbook,
  expectedRevision: number,
  second?: LazyWorkbook,
): HeldPermit | undefined {
  const books = second ? [lazy, second] : [lazy];
  const leases = [...books.map(({ lease }) => lease), runtime.lease];
  const isTaken = ({ permit, resident, users, loads }: LeaseRecord) => permit || resident || users || loads;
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
