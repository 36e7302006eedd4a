import { keepTyping } from "../grid/index.ts";
import type { ViewCommandContext } from "./command-context.ts";
import { type GridTarget, gridTarget } from "./grid-target.ts";

/** `choice` is what stands after the colon of the command's text, or empty. */
export type CommandHandler = (context: ViewCommandContext, choice: string) => unknown;

/** A command that needs a selection, and does nothing without one. */
export function onSelection(
  act: (target: GridTarget, choice: string, context: ViewCommandContext) => unknown,
): CommandHandler {
  return (context, choice) => {
    const target = gridTarget(context);
    return target && act(target, choice, context);
  };
}

/** One of the grid's own commands, which finds the selection by itself. What is being typed is kept first. */
export function gridCommand(id: string, params?: object): CommandHandler {
  return onSelection(async ({ api, workbook }) => {
    await keepTyping(workbook);
    return api.executeCommand(id, params);
  });
}
