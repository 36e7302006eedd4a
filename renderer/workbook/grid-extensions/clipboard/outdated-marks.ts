/** Removes the dashed line around copied cells once people have copied something in another workbook or program. */
import { ISheetClipboardService } from "@univerjs/sheets-ui";
import { IClipboardInterfaceService } from "@univerjs/ui";
import type { Disposer, GridRuntime } from "../../grid/index.ts";
import { lastLongCopy } from "../many-cells/copy.ts";

export function removeOutdatedMarks(runtime: GridRuntime): Disposer {
  const injector = runtime.univer.__getInjector();
  const copies = injector.get(ISheetClipboardService);
  const clipboard = injector.get(IClipboardInterfaceService);

  async function look(): Promise<void> {
    // The clipboard is read only if cells are marked as copied, since it may hold a large picture.
    if (Reflect.get(copies, "_copyMarkId") === null) return;
    const copyId = copies.copyContentCache().getLastCopyId();
    const [item] = await clipboard.read();
    const read = async (type: string) => (item?.types.includes(type) ? (await item.getType(type)).text() : "");
    const many = lastLongCopy(runtime);
    const isOurs =
      copyId !== null && copyId === many?.copyId
        ? (await read("text/plain")) === many.text
        : (await read("text/html")).includes(`data-copy-id="${copyId}"`);
    if (!isOurs && copies.copyContentCache().getLastCopyId() === copyId) copies.removeMarkSelection();
  }

  // If the clipboard can't be read, the error was already reported, and the line stays.
  const comeBack = () => void look().catch(() => {});
  window.addEventListener("focus", comeBack);
  return () => window.removeEventListener("focus", comeBack);
}
