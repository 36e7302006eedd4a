/** Dialogs that only those who open them load. */
import type { ViewContext } from "../view/index.ts";

export async function openIconDialog(context: ViewContext): Promise<void> {
  (await import("./pictures/icon-dialog.tsx")).openIconDialog(context);
}

export async function openEquationDialog(context: ViewContext): Promise<void> {
  (await import("./equations/equation-dialog.tsx")).openEquationDialog(context);
}
