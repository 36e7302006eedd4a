/** Connects the grid to the host's clipboard, since pages may not read the system's clipboard themselves. */
import type { DependencyOverride } from "@univerjs/core";
import { IClipboardInterfaceService } from "@univerjs/ui";
import type { WorkbookClipboard, WorkbookClipboardContent } from "../../../shared/workbook/index.ts";
import { parseCsv } from "./parse-csv.ts";
import type { Disposer } from "./patches.ts";

/** The type of data for copied cells. Only workbooks read it, and other programs use the text. */
export const CELLS_TYPE = "application/x-quorvel-cells";

/** The cells for other workbooks that belong to a text which is about to be copied. */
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
  /**
   * The content that is being sent to the host. Sending a long list takes a while, and people may paste it immediately.
   */
  let written: WorkbookClipboardContent | undefined;
  /** The last copied long list. It is kept, so that the host doesn't have to send it back. */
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
        ...(text !== undefined && { "text/plain": textOnlyBlob(text, "text/plain") }),
        ...(html && { "text/html": textOnlyBlob(html, "text/html") }),
        ...(cells && { [CELLS_TYPE]: bytesAtHand(cells, CELLS_TYPE) }),
        ...(png && png.byteLength > 0 && { "image/png": new Blob([new Uint8Array(png)], { type: "image/png" }) }),
      };
      return Object.keys(parts).length > 0 ? [availableItem(parts)] : [];
    },
  };
}

/**
 * A clipboard item whose parts are immediately available. The grid reads them one by one, and determines the target
 * cell only afterwards. Without a wait, no key can move the selection before that.
 */
export function availableItem(parts: Readonly<Record<string, Blob>>): ClipboardItem {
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

/**
 * A blob that only returns its text, as the grid needs nothing else. Copying the text of a long list into a real one
 * takes too long.
 */
export function textOnlyBlob(text: string, type: string): Blob {
  return Object.assign(new Blob([], { type }), { text: async () => text });
}

function bytesAtHand(bytes: Uint8Array, type: string): Blob {
  return Object.assign(new Blob([], { type }), { arrayBuffer: async () => new Uint8Array(bytes).buffer });
}

/** The number of cells from which copying and pasting use the functions for long lists. */
export const MANY_CELLS = 20_000;

/** The corresponding number for filling cells, which takes the grid several times as long. */
export const MANY_FILLED = 4000;

/** Whether a text has enough cells to be pasted as a long list. */
export function isLongList(text = ""): boolean {
  let cells = 0;
  if (text.length > MANY_CELLS) for (const _ of text.matchAll(/[\t\n]/g)) if (++cells > MANY_CELLS) return true;
  return false;
}

/** The cells of a text. Undefined if it has only one. */
export function linesOf(text = ""): readonly (readonly string[])[] | undefined {
  return /[\t\n].*\S/.test(text) ? parseCsv(text, "\t") : undefined;
}

/**
 * An HTML table for the cells of a text. The grid only distributes tables over cells, and would paste plain text into
 * one.
 */
export function tableOf(lines: readonly (readonly string[])[]): string {
  const escaped = (cell: string) => cell.replaceAll("&", "&amp;").replaceAll("<", "&lt;").replaceAll("\n", "<br>");
  const rows = lines.map((row) => `<tr>${row.map((cell) => `<td>${escaped(cell)}</td>`).join("")}</tr>`);
  return `<table>${rows.join("")}</table>`;
}

export function clipboardOverride(clipboard: WorkbookClipboard): DependencyOverride {
  const adapter = createClipboardAdapter(clipboard, (error) => console.warn("[xlsx] clipboard failed", error));
  return [[IClipboardInterfaceService, { useValue: adapter }]];
}
