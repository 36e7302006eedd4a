import { appendLog, type LogLevel } from "../../../base/index.ts";

export function logHost(message: string, level: LogLevel = "INFO"): void {
  appendLog(`[xlsx-native] ${message}`, level, "xlsx-native");
}
