/** Handles requests about Excel and its add-in. The modules that do the work are loaded at the first request. */
import { type DesktopHandlers, ok } from "../../../shared/desktop/index.ts";
import { appendLog } from "../../base/index.ts";
import type { Launcher } from "../state.ts";
import type { OfficeAddinCall } from "./office-addin.ts";

const loadExcel = () => import("../../../excel-addin/index.ts");
const log = (line: string) => appendLog(line);

export function excelHandlers(launcher: Launcher): DesktopHandlers<"officeAddin"> {
  const { root } = launcher.installation;
  const ask = (route: string, call?: OfficeAddinCall) => async () => {
    const { requestOfficeAddin } = await import("./office-addin.ts");
    return ok(await requestOfficeAddin(launcher.urls?.apiUrl, `/api/office-addin/excel/${route}`, call));
  };
  return {
    "officeAddin.getStatus": ask("status", { method: "GET" }),
    // The settings page asks the person before it sends this request.
    "officeAddin.provision": ask("provision", { body: { rootTrustConfirmed: true, context: "ui" } }),
    "officeAddin.syncManifest": ask("manifest-sync"),
    "officeAddin.remove": ask("remove"),
    "officeAddin.launchExcel": async () => ok(await (await loadExcel()).launchExcel(root, log)),
    "officeAddin.restartExcel": async () => ok(await (await loadExcel()).restartExcel(root, log)),
  };
}
