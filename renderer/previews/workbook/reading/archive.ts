/**
 * A workbook's ZIP archive, decompressed by the browser. Its streams are asynchronous, so all XML is decompressed at
 * the beginning.
 */
import { inflateEntry, type ListedEntry, listZip } from "../../../../ooxml/portable.ts";
import { MIB, sumOf } from "../../../../shared/index.ts";
import { type WorkbookArchive, WorkbookError, type XmlBytes } from "../../../../xlsx-runtime/file/portable.ts";

/** The maximum size of the XML. A larger one would need gigabytes of memory when it is parsed. */
const MAX_XML_SIZE = 512 * MIB;
/** Other parts aren't shown, and some are larger than all sheets together. */
const IS_READ = /\.(xml|rels)$/i;
const IS_UNUSED = /pivotCacheRecords|customXml|printerSettings/i;
/** For shorter texts a loop is faster than the decoder, and a large sheet has millions of them. */
const SHORT = 24;

const utf8 = new TextDecoder("utf-8", { ignoreBOM: true });
const encoder = new TextEncoder();

class PageXml extends Uint8Array implements XmlBytes {
  override toString(_encoding?: string, start = 0, end = this.length): string {
    if (end - start < SHORT) {
      let text = "";
      let at = start;
      for (; at < end; at++) {
        const code = this[at] ?? 0;
        if (code > 0x7f) break;
        text += String.fromCharCode(code);
      }
      if (at === end) return text;
    }
    return utf8.decode(new Uint8Array(this.buffer, this.byteOffset + start, Math.min(end, this.length) - start));
  }

  override indexOf(sought: string | number, from = 0): number {
    if (typeof sought === "number") return super.indexOf(sought, from);
    const [first = 0, ...rest] = encoder.encode(sought);
    let at = super.indexOf(first, from);
    while (at >= 0 && rest.some((code, offset) => this[at + offset + 1] !== code)) at = super.indexOf(first, at + 1);
    return at;
  }

  override includes(sought: string | number, from = 0): boolean {
    return this.indexOf(sought, from) >= 0;
  }

  override subarray(start = 0, end = this.length): PageXml {
    return new PageXml(this.buffer, this.byteOffset + start, Math.max(0, Math.min(end, this.length) - start));
  }
}

export async function openArchive(file: Uint8Array): Promise<WorkbookArchive> {
  const entries = listZip(file);
  const read = [...entries.values()].filter(({ path }) => IS_READ.test(path) && !IS_UNUSED.test(path));
  if (sumOf(read.map(({ size }) => size)) > MAX_XML_SIZE)
    throw new WorkbookError("XLSX_UNSAFE", "The workbook is too large.");
  const contents = new Map<ListedEntry, Uint8Array>();
  for (const entry of read) contents.set(entry, await inflateEntry(entry));
  const inflateSync = (entry: ListedEntry) => contents.get(entry) ?? new Uint8Array();
  return {
    entries,
    inflateSync,
    inflate: async (entry) => inflateSync(entry),
    // The memory isn't shared with other threads.
    asXml: (bytes) => new PageXml(bytes.buffer as ArrayBuffer, bytes.byteOffset, bytes.length),
  };
}
