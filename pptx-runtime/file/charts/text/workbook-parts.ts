/** The parts of an embedded workbook, unpacked for an edit. */
import { readZipSync, relsPathFor, setAttr, sliceSpan, writeZipSync } from "../../../../ooxml/index.ts";
import { ChartError } from "../errors.ts";
import { patchXml, type SpanPatch } from "./span-patches.ts";
import { spans, type XmlSpanNode } from "./span-tree.ts";

export const WORKBOOK_PATH = "xl/workbook.xml";
const CALC_CHAIN_PATH = "xl/calcChain.xml";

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

  /** Patches a part. The offsets refer to the text from which `node` was read. */
  patch(path: string, node: XmlSpanNode, patches: readonly SpanPatch[]): void {
    if (patches.length > 0) this.entries.set(path, new TextEncoder().encode(patchXml(node.xml, patches)));
  }

  /** Makes applications recalculate all formulas when they open the workbook. */
  recalculate(): void {
    const workbook = this.read(WORKBOOK_PATH);
    const [settings] = workbook.descendants("s:calcPr");
    if (settings) {
      const text = setAttr(sliceSpan(workbook.xml, settings), "fullCalcOnLoad", 1);
      this.patch(WORKBOOK_PATH, workbook, [{ start: settings.start, end: settings.end, text }]);
    }
    // A calculation chain that refers to a cell without a formula counts as damage. Applications create a new one if it
    // is missing.
    if (!this.entries.delete(CALC_CHAIN_PATH)) return;
    this.dropElements("[Content_Types].xml", "PartName", `/${CALC_CHAIN_PATH}`);
    this.dropElements(relsPathFor(WORKBOOK_PATH), "Target", "calcChain.xml", `/${CALC_CHAIN_PATH}`);
  }

  private dropElements(path: string, attribute: string, ...values: string[]): void {
    const root = this.read(path);
    const dropped = root.children.flatMap(({ children }) =>
      children.filter((child) => values.includes(child.attr(attribute) ?? "")),
    );
    this.patch(
      path,
      root,
      dropped.map(({ start, end }) => ({ start, end, text: "" })),
    );
  }

  pack(): Uint8Array {
    return writeZipSync([...this.entries].map(([path, bytes]) => ({ path, bytes })));
  }
}

export function workbookRefusal(message: string): ChartError {
  return new ChartError("CHART_WORKBOOK_REFUSED", message);
}
