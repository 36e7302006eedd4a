/** The grid's clipboard is the host's: pages may not read the system's by themselves. */
import type { DependencyOverride } from "@univerjs/core";
import { IClipboardInterfaceService } from "@univerjs/ui";
import type { WorkbookClipboard, WorkbookClipboardContent } from "../../../shared/workbook/index.ts";
import { parseCsv } from "./parse-csv.ts";
import type { Disposer } from "./patches.ts";

/** Beside its text. Only workbooks look for it. */
export const CELLS_TYPE = "application/x-quorvel-cells";

/** What the next copies carry along for other workbooks, of a text that is put into the clipboard. */
let carried: { readonly text: string; readonly cells: Uint8Array } | undefined;

export function carryAlong(text: string, cells: Uint8Array): Disposer {
  const one = { text, cells };
  carried = one;
  return () => {
    if (carried === one) carried = undefined;
  };
}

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
  /** What is on its way there. A long list takes a while, and people paste it at once. */
  let written: WorkbookClipboardContent | undefined;
  /** The long list that was copied last, which the host doesn't send back. */
  let longCopy: WorkbookClipboardContent | undefined;
  async function write(copied: { readonly text: string; readonly html?: string }): Promise<void> {
    const content: typeof copied & Pick<WorkbookClipboardContent, "cells"> =
      carried?.text === copied.text ? { ...copied, cells: carried.cells } : copied;
    written = content;
    longCopy = content.cells && content;
    try {
      await reporting(clipboard.write(content));
    } finally {
      if (written === content) written = undefined;
    }
  }
  async function read(): Promise<WorkbookClipboardContent> {
    const content = written ?? (await reporting(clipboard.read()));
    return (content.isAsWritten && longCopy) || content;
  }
  return {
    supportClipboard: true,
    writeText: (text) => write({ text }),
    write: (text, html) => write({ text, html }),
    readText: async () => (await read()).text ?? "",
    async read() {
      const { text, html, png, cells } = await read();
      const parts = {
        ...(text !== undefined && { "text/plain": textAtHand(text, "text/plain") }),
        ...(html && { "text/html": textAtHand(html, "text/html") }),
        ...(cells && { [CELLS_TYPE]: bytesAtHand(cells, CELLS_TYPE) }),
        ...(png && png.byteLength > 0 && { "image/png": new Blob([new Uint8Array(png)], { type: "image/png" }) }),
      };
      return Object.keys(parts).length > 0 ? [itemAtHand(parts)] : [];
    },
  };
}

/**
 * The grid reads what it pastes piece by piece, and looks for the cell that is to have it only then. Of these it gets all
 * without a wait in which a key could lead it to another cell.
 */
export function itemAtHand(parts: Readonly<Record<string, Blob>>): ClipboardItem {
  return {
    types: Object.keys(parts),
    presentationStyle: "unspecified",
    async getType(type) {
      const part = parts[type];
      if (!part) throw new DOMException(`The clipboard has no ${type}`, "NotFoundError");
      return part;
    },
  };
}

/** The grid only asks for the text. To copy that of a long list into the blob would take longer than people bear. */
export function textAtHand(text: string, type: string): Blob {
  return Object.assign(new Blob([], { type }), { text: async () => text });
}

function bytesAtHand(bytes: Uint8Array, type: string): Blob {
  return Object.assign(new Blob([], { type }), { arrayBuffer: async () => new Uint8Array(bytes).buffer });
}

/** With fewer cells, nobody notices what the grid does to copy and to paste them. */
export const MANY_CELLS = 20_000;

/** A cell that is filled from another costs the grid several times as much. */
export const MANY_FILLED = 4000;

/** Whether the text has so many cells that it is pasted in another way. */
export function isLongList(text = ""): boolean {
  let cells = 0;
  if (text.length > MANY_CELLS) for (const _ of text.matchAll(/[\t\n]/g)) if (++cells > MANY_CELLS) return true;
  return false;
}

/** The cells of a text with several. */
export function linesOf(text = ""): readonly (readonly string[])[] | undefined {
  return /[\t\n].*\S/.test(text) ? parseCsv(text, "\t") : undefined;
}

/** The grid spreads only a table over its cells, and would put lines and columns of plain text into one. */
export function tableOf(lines: readonly (readonly string[])[]): string {
  const escaped = (cell: string) => cell.replaceAll("&", "&amp;").replaceAll("<", "&lt;").replaceAll("\n", "<br>");
  const rows = lines.map((row) => `<tr>${row.map((cell) => `<td>${escaped(cell)}</td>`).join("")}</tr>`);
  return `<table>${rows.join("")}</table>`;
}

export function clipboardOverride(clipboard: WorkbookClipboard): DependencyOverride {
  const adapter = createClipboardAdapter(clipboard, (error) => console.warn("[xlsx] clipboard failed", error));
  return [[IClipboardInterfaceService, { useValue: adapter }]];
}
