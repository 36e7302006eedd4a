import { createRoot } from "react-dom/client";
import { UiRoot } from "../../ui-kit/index.ts";
import { SpreadsheetViewApp } from "./spreadsheet-view-app.tsx";

export function showWindow(queuedWorkbookAtBoot: boolean): void {
  createRoot(document.getElementById("root") ?? document.body).render(
    <UiRoot>
      <SpreadsheetViewApp queuedWorkbookAtBoot={queuedWorkbookAtBoot} />
    </UiRoot>,
  );
}
