/** From a command text to what it does. Every feature brings its own handlers. */
import { errorMessage } from "../../../shared/index.ts";
import { FORMULA_COMMANDS } from "../formulas/index.ts";
import { OUTLINE_COMMANDS } from "../outline/index.ts";
import { PIVOT_COMMANDS } from "../pivots/index.ts";
import { TABLE_COMMANDS } from "../tables/index.ts";
import type { CommandHandlers, ViewCommandContext } from "../view/index.ts";
import { VISUAL_COMMANDS } from "../visuals/index.ts";
import { CELL_COMMANDS } from "./commands/cells.ts";
import { CHOICE_COMMANDS } from "./commands/choices.ts";
import { DATA_COMMANDS } from "./commands/data.ts";
import { EDITING_COMMANDS } from "./commands/editing.ts";
import { FILE_COMMANDS } from "./commands/files.ts";
import { FORMAT_COMMANDS } from "./commands/formats.ts";
import { MOVE_COMMANDS } from "./commands/moves.ts";
import { PAGE_COMMANDS } from "./commands/pages.ts";
import { REVIEW_COMMANDS } from "./commands/review.ts";
import { SHEET_COMMANDS } from "./commands/sheets.ts";
import { VIEW_COMMANDS } from "./commands/view.ts";

const HANDLERS: CommandHandlers = {
  ...FILE_COMMANDS,
  ...EDITING_COMMANDS,
  ...FORMAT_COMMANDS,
  ...CELL_COMMANDS,
  ...DATA_COMMANDS,
  ...CHOICE_COMMANDS,
  ...OUTLINE_COMMANDS,
  ...TABLE_COMMANDS,
  ...PIVOT_COMMANDS,
  ...FORMULA_COMMANDS,
  ...PAGE_COMMANDS,
  ...REVIEW_COMMANDS,
  ...SHEET_COMMANDS,
  ...VIEW_COMMANDS,
  ...MOVE_COMMANDS,
  ...VISUAL_COMMANDS,
};

/** Does nothing without a grid and for a text that no one knows. A failure is shown as a message. */
export async function dispatchViewCommand(context: ViewCommandContext, command: string): Promise<void> {
  const runtime = context.gridRef.current;
  if (!runtime) return;
  if (command.startsWith("error:")) {
    context.setMessage(command.slice("error:".length));
    return;
  }
  const [, name = "", argument = ""] = /^([^:]*):?(.*)$/s.exec(command) ?? [];
  const handler = Object.hasOwn(HANDLERS, name) ? HANDLERS[name] : undefined;
  try {
    await handler?.(context, argument);
  } catch (error) {
    context.setMessage(errorMessage(error));
  }
  // Not every change is the grid's.
  context.refreshSelectionFormatRef.current?.();
}
