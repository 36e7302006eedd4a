/** The shell's handlers of desktop requests. The launcher adds those about the start and the recovery. */
import type { DesktopHandlers } from "../../../shared/desktop/index.ts";
import type { ShellServices } from "../services.ts";
import { command } from "./command.ts";
import { documentHandlers } from "./documents.ts";
import { embeddedViewHandlers } from "./embedded-views.ts";
import { fileHandlers } from "./files.ts";
import { pngHandlers } from "./png-images.ts";
import { settingsHandlers } from "./settings.ts";
import { speechHandlers } from "./speech.ts";
import { systemHandlers } from "./system.ts";
import { windowHandlers } from "./window.ts";

export function createDesktopHandlers(shell: ShellServices) {
  return {
    ...windowHandlers(shell.host),
    ...settingsHandlers(shell),
    ...systemHandlers(shell),
    ...speechHandlers(shell),
    ...pngHandlers(shell.host),
    ...documentHandlers(shell.host),
    ...fileHandlers(shell.host),
    ...embeddedViewHandlers(shell),
    "closeDialog.submit": command((submission) => shell.closeAction.handleCloseDialogSubmit(submission)),
  } satisfies Partial<DesktopHandlers>;
}
