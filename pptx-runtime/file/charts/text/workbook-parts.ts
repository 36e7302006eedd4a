/** The parts of an embedded workbook, unpacked for an edit. */
import { readZipSync, writeZipSync } from "../../../../ooxml/index.ts";
import { ChartError } from "../errors.ts";
import { patchXml, type SpanPatch } from "./span-patches.ts";
import { spans, type XmlSpanNode } from "./span-tree.ts";

export class WorkbookParts {
  private readonly entries: Map<string, Uint8Array>;

  constructor(bytes: Uint8Array) {
    this.entries = readZipSync(bytes);
  }

  get paths(): string[] {
    return [...this.entries.keys()];
  }

  has(path: string): boolean {
    return this.entries.has(path);
  }

  text(path: string): string {
    const bytes = this.entries.get(path);
    if (!bytes) throw workbookRefusal(`Missing chart workbook part: ${path}`);
    return new TextDecoder("utf-8", { ignoreBOM: true }).decode(bytes);
  }

  read(path: string): XmlSpanNode {
    return spans(this.text(path));
  }

  /** The patches count in the text that `node` was read from. */
  patch(path: string, node: XmlSpanNode, patches: readonly SpanPatch[]): void {
    if (patches.length > 0) this.entries.set(path, new TextEncoder().encode(patchXml(node.xml, patches)));
  }

  pack(): Uint8Array {
    return writeZipSync([...this.entries].map(([path, bytes]) => ({ path, bytes })));
  }
}

export function workbookRefusal(message: string): ChartError {
  return new ChartError("CHART_WORKBOOK_REFUSED", message);
}
