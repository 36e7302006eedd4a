import { createRoot } from "react-dom/client";
import { UiRoot } from "../../ui-kit/index.ts";
import { SpreadsheetViewApp } from "./spreadsheet-view-app.tsx";

/** The window is there before it is known what it will show: its page may have been started ahead. */
export function showWindow(queuedWorkbookAtBoot: Promise<boolean>): void {
  createRoot(document.getElementById("root") ?? document.body).render(
    <UiRoot>
      <SpreadsheetViewApp queuedWorkbookAtBoot={queuedWorkbookAtBoot} />
    </UiRoot>,
  );
}
