/** Describes the machine for diagnostic reports. */
import { statfs } from "node:fs/promises";
import * as os from "node:os";
import { setTimeout as delay } from "node:timers/promises";
import type { SystemInfo } from "../../shared/desktop/index.ts";
import { errorMessage, roundTo, sumOf } from "../../shared/index.ts";
import { appendLog } from "../base/index.ts";

const CPU_SAMPLE_MS = 200;
const NO_DISK = { totalDisk: null, freeDisk: null, diskUsage: null };

export async function collectSystemInfo(system: NodeJS.Platform): Promise<SystemInfo> {
  try {
    const info = { ...collectOsInfo(system), ...(await collectResourceUsage(system)) };
    const usage = `CPU=${info.cpuUsage}%, MEM=${info.memoryUsage}%, DISK=${info.diskUsage ?? "N/A"}%`;
    appendLog(`[diagnostic] collectSystemInfo success: ${usage}`, "INFO", "diagnostic");
    return info;
  } catch (error) {
    appendLog(`[diagnostic] collectSystemInfo failed: ${errorMessage(error)}`, "ERROR", "diagnostic");
    throw error;
  }
}

function collectOsInfo(platform: NodeJS.Platform) {
  const names = { hostname: os.hostname(), username: userName() };
  return { type: os.type(), platform, release: os.release(), arch: os.arch(), ...names };
}

function userName(): string {
  try {
    return os.userInfo().username;
  } catch {
    return "unknown";
  }
}

async function collectResourceUsage(system: NodeJS.Platform) {
  const cpuUsage = await measureCpuUsage();
  const [totalMemory, freeMemory] = [os.totalmem(), os.freemem()];
  const disk = system === "win32" ? await getWindowsDiskUsage() : NO_DISK;
  return { cpuUsage, totalMemory, freeMemory, memoryUsage: percentUsed(totalMemory, freeMemory), ...disk };
}

async function measureCpuUsage(): Promise<number> {
  const before = cpuTimes();
  await delay(CPU_SAMPLE_MS);
  const after = cpuTimes();
  return percentUsed(after.total - before.total, after.idle - before.idle);
}

function cpuTimes() {
  const times = os.cpus().map((cpu) => cpu.times);
  return { idle: sumOf(times.map(({ idle }) => idle)), total: sumOf(times.flatMap((each) => Object.values(each))) };
}

async function getWindowsDiskUsage() {
  try {
    const { blocks, bavail, bsize } = await statfs("C:\\");
    const [totalDisk, freeDisk] = [blocks * bsize, bavail * bsize];
    return totalDisk === 0 ? NO_DISK : { totalDisk, freeDisk, diskUsage: percentUsed(totalDisk, freeDisk) };
  } catch (error) {
    appendLog(`[diagnostic] getWindowsDiskUsage failed: ${errorMessage(error)}`, "WARN", "diagnostic");
    return NO_DISK;
  }
}

function percentUsed(total: number, free: number): number {
  return total === 0 ? 0 : roundTo(((total - free) / total) * 100, 2);
}
