import { appendLog, type LogLevel } from "../../../base/index.ts";

const writer =
  (module: string) =>
  (message: string, level: LogLevel = "INFO") =>
    appendLog(`[${module}] ${message}`, level, module);

/** Logs events of windows, documents and requests. */
export const logHost = writer("pptx-native");

/** Logs events of the quit and of the internal bridge. */
export const logProtocol = writer("pptx");
