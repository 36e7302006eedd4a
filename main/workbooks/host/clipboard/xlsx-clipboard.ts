/** Gives workbooks' pages access to the system's clipboard, once for each copy, cut or paste by the person. */
import type { Clipboard } from "@quorvel/desktop";
import { z } from "zod";
import { compact, type Deferred, deferred, MIB } from "../../../../shared/index.ts";
import type { WorkbookClipboardContent } from "../../../../shared/workbook/index.ts";
import { TrustedInputs } from "../../../base/index.ts";

/** How long an input permits access, which is enough for a copy that first has to load the selected cells. */
const INPUT_LASTS_MS = 30_000;
const MAX_TEXT_BYTES = 32 * MIB;
/** The size limit for pictures, and for the cells of a long list. */
const MAX_BYTES = 64 * MIB;
/** The type of our own cell format, which other programs don't know. */
const CELLS = "application/x-quorvel-cells";

const content = z.strictObject({
  text: z.string(),
  html: z.string().optional(),
  cells: z.instanceof(Uint8Array).optional(),
});

/** The part of a sender that the clipboard needs to know. */
interface From {
  readonly page: { readonly id: number };
}

/** Checks a sender, and throws to refuse it. */
type Authorize<Asker> = (sender: Asker, needs: { readonly focus: boolean }) => void;

export class XlsxClipboard<Asker extends From> {
  readonly #clipboard: Pick<Clipboard, "read" | "write" | "watchWritten">;
  readonly #authorize: Authorize<Asker>;
  readonly #inputs: TrustedInputs;
  /** For each page that is making copies, resolves when these are finished. */
  readonly #copies = new Map<number, Deferred<void>>();
  /** The long list that was copied last. Sending it back to its page would take longer than pasting it. */
  #longCopy: { readonly pageId: number; readonly isStillThere: () => Promise<boolean> } | undefined;

  constructor(
    clipboard: Pick<Clipboard, "read" | "write" | "watchWritten">,
    authorize: Authorize<Asker>,
    now?: () => number,
  ) {
    this.#clipboard = clipboard;
    this.#authorize = authorize;
    this.#inputs = new TrustedInputs(INPUT_LASTS_MS, now);
  }

  record(pageId: number): void {
    this.#inputs.record(pageId);
  }

  revoke(pageId: number): void {
    this.#inputs.revoke(pageId);
    this.recordCopies(pageId, 0);
    if (this.#longCopy?.pageId === pageId) this.#longCopy = undefined;
  }

  /**
   * Notes how many copies a page is making. A long one takes seconds, and the person may be at another workbook by
   * then.
   */
  recordCopies(pageId: number, count: unknown): void {
    if (count === 0) {
      this.#copies.get(pageId)?.resolve();
      this.#copies.delete(pageId);
    } else if (!this.#copies.has(pageId)) {
      const copied = deferred();
      this.#copies.set(pageId, copied);
      setTimeout(copied.resolve, INPUT_LASTS_MS).unref();
    }
  }

  /** Notes an input that the page reports. */
  recordInput(sender: Asker): void {
    this.#authorize(sender, { focus: true });
    this.record(sender.page.id);
  }

  async read(sender: Asker): Promise<WorkbookClipboardContent> {
    this.#admit(sender, { focus: true });
    // Until the copies are finished, the clipboard holds earlier content.
    await Promise.all([...this.#copies.values()].map(({ promise }) => promise));
    if (this.#longCopy?.pageId === sender.page.id && (await this.#longCopy.isStillThere()))
      return { isAsWritten: true };
    const [text, html, png, cells] = await Promise.all(
      ["text/plain", "text/html", "image/png", CELLS].map((type) => this.#clipboard.read(type)),
    );
    if ((text?.length ?? 0) + (html?.length ?? 0) > MAX_TEXT_BYTES) throw new Error("Clipboard payload exceeds 32 MiB");
    if (png && png.length > MAX_BYTES) throw new Error("Clipboard image exceeds 64 MiB");
    // Most programs copy text without HTML, and the page has to know that there is none.
    const read = (bytes?: Uint8Array) => (bytes?.length ? new TextDecoder().decode(bytes) : undefined);
    return compact({ text: read(text), html: read(html), png, cells });
  }

  /** Writes to the clipboard. The person may have gone to another program while the copy was made. */
  async write(sender: Asker, payload: unknown): Promise<void> {
    this.#admit(sender, { focus: false });
    const { text, html = "", cells } = content.safeParse(payload).data ?? refuse();
    if (Buffer.byteLength(text) + Buffer.byteLength(html) > MAX_TEXT_BYTES) refuse();
    if (cells && cells.length > MAX_BYTES) refuse();
    await this.#clipboard.write({
      "text/plain": text,
      ...(html && { "text/html": html }),
      ...(cells && { [CELLS]: cells }),
    });
    this.#longCopy = cells && { pageId: sender.page.id, isStillThere: this.#clipboard.watchWritten() };
  }

  #admit(sender: Asker, needs: { readonly focus: boolean }): void {
    this.#authorize(sender, needs);
    if (!this.#inputs.consume(sender.page.id)) throw new Error("Clipboard access requires recent user input");
  }
}

function refuse(): never {
  throw new TypeError("Invalid clipboard payload");
}
