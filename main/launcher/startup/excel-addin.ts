/** Registers the Excel add-in if an installer has started the program for that. */
import { errorMessage } from "../../../shared/index.ts";
import { appendLog, type LogLevel } from "../../base/index.ts";
import { requestOfficeAddin } from "../requests/office-addin.ts";

const TIMEOUT_MS = 30_000;
/** The states after which the person still has something to do, such as to restart Excel. */
const UNFINISHED = ["waiting-for-excel", "certificate-ready"];

/** Sets up the Excel add-in. Never fails: the program starts in any case. */
export async function configureExcelAddinOnStartup(apiUrl: string): Promise<void> {
  log("installer requested Excel Add-in configuration before the frontend loads");
  try {
    const body = { rootTrustConfirmed: true, context: "installer" };
    const answer = await requestOfficeAddin(apiUrl, "/api/office-addin/excel/provision", {
      body,
      timeoutMs: TIMEOUT_MS,
    });
    const status = typeof answer.status === "string" ? answer.status : "ready";
    if (UNFINISHED.includes(status)) {
      log(`installer-triggered configuration did not complete (status: ${status})`, "WARN");
    } else {
      log(`installer-triggered configuration succeeded (status: ${status})`);
    }
  } catch (error) {
    log(`installer-triggered configuration did not complete: ${errorMessage(error)}`, "WARN");
  }
}

function log(text: string, level: LogLevel = "INFO"): void {
  appendLog(`[excel-addin] ${text}`, level, "excel-addin");
}
