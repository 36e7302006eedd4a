/** The grid's clipboard is the host's: pages may not read the system's by themselves. */
import type { DependencyOverride } from "@univerjs/core";
import { IClipboardInterfaceService } from "@univerjs/ui";
import type { WorkbookClipboard } from "../../../shared/workbook/index.ts";
import { parseCsv } from "./parse-csv.ts";

export function createClipboardAdapter(
  clipboard: WorkbookClipboard,
  onError: (error: unknown) => void = () => {},
): IClipboardInterfaceService {
  const reporting = async <Result>(work: Promise<Result>): Promise<Result> => {
    try {
      return await work;
    } catch (error) {
      onError(error);
      throw error;
    }
  };
  /** A long list takes a while to arrive there, and people paste it at once. */
  let written: Promise<unknown> = Promise.resolve();
  function write(content: { readonly text: string; readonly html?: string }): Promise<void> {
    const writing = reporting(clipboard.write(content));
    written = writing.catch(() => {});
    return writing;
  }
  const read = () => written.then(() => reporting(clipboard.read()));
  return {
    supportClipboard: true,
    writeText: (text) => write({ text }),
    write: (text, html) => write({ text, html }),
    readText: async () => (await read()).text ?? "",
    async read() {
      const { text, html: copied, png } = await read();
      const html = copied ?? (png || isLongList(text) ? undefined : tableOf(text));
      const parts = {
        ...(text !== undefined && { "text/plain": new Blob([text], { type: "text/plain" }) }),
        ...(html !== undefined && { "text/html": new Blob([html], { type: "text/html" }) }),
        ...(png && png.byteLength > 0 && { "image/png": new Blob([new Uint8Array(png)], { type: "image/png" }) }),
      };
      return Object.keys(parts).length > 0 ? [new ClipboardItem(parts)] : [];
    },
  };
}

/** With fewer cells, nobody notices what the grid does to copy and to paste them. */
export const MANY_CELLS = 20_000;

/** Whether the text has so many cells that it is pasted in another way. */
export function isLongList(text = ""): boolean {
  return text.length > MANY_CELLS && (text.match(/[\t\n]/g)?.length ?? 0) > MANY_CELLS;
}

/** The grid spreads only a table over its cells, and would put lines and columns of plain text into one. */
export function tableOf(text = ""): string | undefined {
  if (!/[\t\n].*\S/.test(text)) return undefined;
  const escaped = (cell: string) => cell.replaceAll("&", "&amp;").replaceAll("<", "&lt;").replaceAll("\n", "<br>");
  const rows = parseCsv(text, "\t").map((row) => `<tr>${row.map((cell) => `<td>${escaped(cell)}</td>`).join("")}</tr>`);
  return `<table>${rows.join("")}</table>`;
}

export function clipboardOverride(clipboard: WorkbookClipboard): DependencyOverride {
  const adapter = createClipboardAdapter(clipboard, (error) => console.warn("[xlsx] clipboard failed", error));
  return [[IClipboardInterfaceService, { useValue: adapter }]];
}
