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
  return {
    supportClipboard: true,
    writeText: (text) => reporting(clipboard.write({ text })),
    write: (text, html) => reporting(clipboard.write({ text, html })),
    readText: async () => (await reporting(clipboard.read())).text ?? "",
    async read() {
      const { text, html: copied, png } = await reporting(clipboard.read());
      const html = copied ?? (png ? undefined : tableOf(text));
      const parts = {
        ...(text !== undefined && { "text/plain": new Blob([text], { type: "text/plain" }) }),
        ...(html !== undefined && { "text/html": new Blob([html], { type: "text/html" }) }),
        ...(png && png.byteLength > 0 && { "image/png": new Blob([new Uint8Array(png)], { type: "image/png" }) }),
      };
      return Object.keys(parts).length > 0 ? [new ClipboardItem(parts)] : [];
    },
  };
}

/** The grid spreads only a table over its cells, and would put lines and columns of plain text into one. */
function tableOf(text = ""): string | undefined {
  if (!/[\t\n].*\S/.test(text)) return undefined;
  const escaped = (cell: string) => cell.replaceAll("&", "&amp;").replaceAll("<", "&lt;").replaceAll("\n", "<br>");
  const rows = parseCsv(text, "\t").map((row) => `<tr>${row.map((cell) => `<td>${escaped(cell)}</td>`).join("")}</tr>`);
  return `<table>${rows.join("")}</table>`;
}

export function clipboardOverride(clipboard: WorkbookClipboard): DependencyOverride {
  const adapter = createClipboardAdapter(clipboard, (error) => console.warn("[xlsx] clipboard failed", error));
  return [[IClipboardInterfaceService, { useValue: adapter }]];
}
