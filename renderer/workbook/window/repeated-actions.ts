import { ICommandService } from "@univerjs/core";
import { SetRangeValuesCommand } from "@univerjs/sheets";
import { IRepeatLastActionService } from "@univerjs/sheets-ui";
import type { Disposer, GridRuntime } from "../grid/index.ts";

/** F4 repeats what was done last. An entry can't be repeated, and the grid would go on to what was done before it. */
export function forgetActionsAtEntries({ univer }: GridRuntime): Disposer {
  const injector = univer.__getInjector();
  const actions = injector.get(IRepeatLastActionService);
  const entries = injector.get(ICommandService).onCommandExecuted(({ id }) => {
    if (id === SetRangeValuesCommand.id) actions.setAction(null);
  });
  return () => entries.dispose();
}
