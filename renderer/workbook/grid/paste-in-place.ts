import type { FRange } from "@univerjs/sheets/facade";
import { IClipboardInterfaceService } from "@univerjs/ui";
import { untilTyped } from "./keep-typing.ts";
import { wrapMethod } from "./patches.ts";
import type { GridRuntime } from "./runtime.ts";

let earlier: Promise<unknown> = Promise.resolve();

/**
 * The grid puts what is pasted where people are once the clipboard has answered, and quick hands have gone on to another
 * cell by then. It belongs where they asked for it, and they stay where they are. `paste` must ask the clipboard at once.
 */
export function pasteInPlace({ univer, api }: GridRuntime, paste: () => Promise<boolean>): Promise<boolean> {
  const workbook = api.getActiveWorkbook();
  const asked = workbook?.getActiveRange();
  const before = earlier;
  let since: FRange | null = null;
  const restore = wrapMethod(univer.__getInjector().get(IClipboardInterfaceService), "read", (read) => async () => {
    const items = await read();
    await before;
    if (workbook && asked && !isSame(asked, workbook.getActiveRange())) {
      await untilTyped(workbook);
      since = workbook.getActiveRange();
      workbook.setActiveRange(asked);
    }
    return items;
  });
  const pasting = paste();
  restore();
  const pasted = pasting.finally(() => since && workbook?.setActiveRange(since));
  earlier = pasted.catch(() => {});
  return pasted;
}

function isSame(one: FRange, other: FRange | null): boolean {
  return other !== null && one.getSheetId() === other.getSheetId() && one.getA1Notation() === other.getA1Notation();
}
