import { appendLog, type LogLevel } from "../../../base/index.ts";

const writer =
  (module: string) =>
  (message: string, level: LogLevel = "INFO") =>
    appendLog(`[${module}] ${message}`, level, module);

/** Windows, documents and requests. */
export const logHost = writer("pptx-native");

/** The quit, and the internal bridge. */
export const logProtocol = writer("pptx");
