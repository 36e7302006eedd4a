import { routeDialogCommand } from "./route-dialogs.tsx";
import { type RibbonState, ribbonStore, type WorkbookCommand } from "./state.ts";

/** The one way in for every control: a bare name, or a name, a colon and an argument. */
export function sendCommand(command: string): unknown {
  const { host } = ribbonStore.getState();
  return host && !routeDialogCommand(command, host) ? host.runViewCommand(command) : undefined;
}

/** A control's record for a command text, which is its id too. */
export function sends(command: string, appearance: Omit<WorkbookCommand, "id" | "run">): WorkbookCommand {
  return { enabled: hasSelection, ...appearance, id: command, run: () => sendCommand(command) };
}

export const hasSelection = (state: RibbonState) => state.activeCell !== "";
export const hasWorkbook = (state: RibbonState) => state.hasWorkbook;
export const hasFile = (state: RibbonState) => state.hasFile;
