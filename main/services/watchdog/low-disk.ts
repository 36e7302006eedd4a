/**
 * Warns the person about a full disk, which is a frequent reason for an unresponsive backend. The warning is shown as a
 * notification and in the page.
 */
import { statfs } from "node:fs/promises";
import { errorMessage } from "../../../shared/index.ts";
import { appendLog } from "../../base/index.ts";

const DISK_LOW_FREE_RATIO = 0.1;

const DISK_LOW_NOTICE = {
  title: "磁盘空间不足",
  body: "磁盘剩余空间低于 10%，服务无响应并已重启。请清理磁盘后再试。",
} as const;

interface LowDiskOptions {
  /** The folders whose disks are checked: the installation's root and the home folder. */
  readonly folders: readonly string[];
  /** Shows a notification, even while the window has the focus. */
  readonly showNotification: (notice: typeof DISK_LOW_NOTICE) => void;
  readonly sendToRenderer: () => void;
  readonly readVolume?: (path: string) => Promise<{ bavail: number; blocks: number; bsize: number }>;
}

export function isUnresponsiveRestart(reason: string): boolean {
  return reason.includes("unresponsive");
}

function isFreeRatioLow(available: number, capacity: number): boolean {
  return capacity > 0 && available >= 0 && available / capacity < DISK_LOW_FREE_RATIO;
}

export function createLowDiskWatch(options: LowDiskOptions) {
  let isNoticePending = false;
  let latestCheck = Promise.resolve();
  return {
    /** Begins the check and returns at once, so that the restart isn't delayed. */
    beginDiskLowWatch(): void {
      latestCheck = hasLowVolume(options).then((isLow) => {
        if (!isLow) return;
        isNoticePending = true;
        options.showNotification(DISK_LOW_NOTICE);
      });
    },
    async flushDiskLowNoticeToRenderer(): Promise<void> {
      await latestCheck;
      if (!isNoticePending) return;
      isNoticePending = false;
      options.sendToRenderer();
    },
  };
}

async function hasLowVolume({ folders, readVolume = (path) => statfs(path) }: LowDiskOptions): Promise<boolean> {
  for (const path of folders) {
    try {
      const { bavail, blocks, bsize } = await readVolume(path);
      if (!isFreeRatioLow(bavail, blocks)) continue;
      appendLog(
        `[watchdog] low disk path=${path} free=${bavail * bsize} capacity=${blocks * bsize}`,
        "WARN",
        "watchdog",
      );
      return true;
    } catch (error) {
      appendLog(`[watchdog] disk check failed for ${path}: ${errorMessage(error)}`, "WARN", "watchdog");
    }
  }
  return false;
}
