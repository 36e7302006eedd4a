/** Handles requests about files that a person gives to a page, or that a page has created for the person. */
import { type DesktopHandlers, failure, ok } from "../../../shared/desktop/index.ts";
import { errorMessage } from "../../../shared/index.ts";
import { appendLog, readSetting } from "../../base/index.ts";
import { saveDownloadFile } from "../downloads.ts";
import type { ShellHost } from "../host.ts";
import { checkTarselFiles } from "../screening/classified-files.ts";
import { SensitiveNames } from "../screening/sensitive-names.ts";

export function fileHandlers({ app, installation }: ShellHost): DesktopHandlers<"upload" | "download"> {
  const names = new SensitiveNames((key) => readSetting(installation, key));
  return {
    async "upload.screen"({ paths }) {
      const bySensitiveName = names.checkBlacklistFiles(paths).catch((error) => {
        appendLog(`File names can't be screened: ${errorMessage(error)}`, "WARN", "ipc");
        return [];
      });
      return ok({ classified: await checkTarselFiles(paths), sensitive: await bySensitiveName });
    },
    "download.save": ({ name, content }) =>
      saveDownloadFile(app.paths.downloads, name, content).then(
        (path) => ok({ path }),
        (error) => failure("SAVE_FAILED", errorMessage(error)),
      ),
  };
}
