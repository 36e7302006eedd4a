/**
 * Records who is using a workbook or the grid. Loading a file and closing a workbook in the background need exclusive
 * access, so both check this before they start and after each wait.
 */
export interface LeaseRecord {
  /** The permit of a load that has exclusive access. */
  permit?: InstallPermit;
  /** The claim of a background close that has exclusive access. */
  backgroundClose?: ResidencyClaim;
  users: number;
  loads: number;
  transitions: number;
  /** Goes up with each change that makes a prepared install stale. */
  revision: number;
  /** Whether the workbook is about to be reloaded. Only set for workbooks. */
  reload?: boolean;
}

interface Hold {
  /** Called when the exclusive access ends. */
  readonly waiters: Set<() => void>;
}

export interface InstallPermit extends Hold {
  /** Whether a running load has to stop. */
  invalidated: boolean;
}

export interface ResidencyClaim extends Hold {
  readonly attemptId: string;
}

export function createLeaseRecord(): LeaseRecord {
  return { users: 0, loads: 0, transitions: 0, revision: 0 };
}
