import { isSheetLoading, untilSheetIsWhole } from "../../reading/index.ts";
import { type CommandHandler, holdInputForNow, onSelection } from "../../view/index.ts";

/**
 * Runs a command that needs the sheet's used range: it waits until a long sheet is read, and later input waits with it.
 */
export function onWholeSheet(act: Parameters<typeof onSelection>[0]): CommandHandler {
  const run = onSelection(act);
  return onSelection(async ({ sheet }, choice, context) => {
    const lazy = context.lazyWorkbookRef.current;
    if (!lazy || !isSheetLoading(lazy, sheet.getSheetId())) return run(context, choice);
    const release = holdInputForNow();
    try {
      await untilSheetIsWhole(lazy, sheet.getSheetId(), context.setMessage);
      return await run(context, choice);
    } finally {
      release();
    }
  });
}
