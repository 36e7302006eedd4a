/**
 * The running line around copied cells says what a paste will bring. Once people have copied something elsewhere, in another
 * workbook or program, it says so no longer.
 */
import { ISheetClipboardService } from "@univerjs/sheets-ui";
import { IClipboardInterfaceService } from "@univerjs/ui";
import type { Disposer, GridRuntime } from "../../grid/index.ts";
import { lastManyCopied } from "../many-cells/copy.ts";

export function removeOutdatedMarks(runtime: GridRuntime): Disposer {
  const injector = runtime.univer.__getInjector();
  const copies = injector.get(ISheetClipboardService);
  const clipboard = injector.get(IClipboardInterfaceService);

  async function look(): Promise<void> {
    // It may hold a large picture, which nobody needs to read unless cells are marked.
    if (Reflect.get(copies, "_copyMarkId") === null) return;
    const copyId = copies.copyContentCache().getLastCopyId();
    const [item] = await clipboard.read();
    const read = async (type: string) => (item?.types.includes(type) ? (await item.getType(type)).text() : "");
    const many = lastManyCopied(runtime);
    const isOurs =
      copyId !== null && copyId === many?.copyId
        ? (await read("text/plain")) === many.text
        : (await read("text/html")).includes(`data-copy-id="${copyId}"`);
    if (!isOurs && copies.copyContentCache().getLastCopyId() === copyId) copies.removeMarkSelection();
  }

  // A clipboard that can't be read has been reported. The line stays then.
  const comeBack = () => void look().catch(() => {});
  window.addEventListener("focus", comeBack);
  return () => window.removeEventListener("focus", comeBack);
}
