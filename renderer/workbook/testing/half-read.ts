import { deferred } from "../../../shared/index.ts";
import type { WorkbookBridge } from "../../../shared/workbook/index.ts";
import { openWorkbookBytes } from "../../../xlsx-runtime/file/index.ts";
import { openWorkbookPage, type WorkbookPage } from "./page.ts";

type ReadRequest = Parameters<WorkbookBridge["readWorkbookRange"]>[0];

/** A page that people can work in already, while the rest of its file waits for `readOn`. */
export async function openHalfRead(bytes: Uint8Array): Promise<WorkbookPage & { readonly readOn: () => void }> {
  const book = await openWorkbookBytes(bytes, "a.xlsx");
  const rest = deferred();
  let reads = 0;
  const opened = await openWorkbookPage({
    ...{ bytes, name: "a.xlsx" },
    answers: {
      async readWorkbookRange({ sessionId: _, ...request }: ReadRequest) {
        reads += 1;
        if (reads > 1) await rest.promise;
        return book.readRange(request);
      },
    },
  });
  await opened.page.locator("main [contenteditable=true]:focus").waitFor({ state: "attached" });
  return { ...opened, readOn: rest.resolve };
}
