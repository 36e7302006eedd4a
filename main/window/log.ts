import { appendLog, type LogLevel } from "../base/index.ts";

export function logWindow(message: string, level: LogLevel = "INFO"): void {
  appendLog(`[window] ${message}`, level, "window");
}
