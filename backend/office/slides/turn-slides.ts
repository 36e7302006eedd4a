/** A turn's work in the slides editor. */
import { existsSync } from "node:fs";
import { readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { JsonObject } from "../../../ai-core/index.ts";
import { removeQuietly, unlessMissing } from "../../../machine/index.ts";
import type { Send, Thread } from "../../../shared/conversation/index.ts";
import { compact } from "../../../shared/index.ts";
import { slideStyle } from "../../../shared/slide-styles/index.ts";
import type { SurfaceHandle } from "../../../shared/surfaces/index.ts";
import { type Backend, logFailure } from "../../base/index.ts";
import { liesIn, newFileMode, pathFrom, recordMadeFile } from "../../files/index.ts";
import { type Reply, threadById } from "../../threads/index.ts";
import { confirmSave } from "../saves.ts";
import { type Editor, type OpenDocument, TurnDocument } from "../turn-document.ts";
import { keepOriginal, noteWorkingCopy } from "../working-copies.ts";
import { withCopyReceipt } from "./copy-receipt.ts";
import { DeckSession, isClosed, isClosing, isGone } from "./deck-session.ts";
import { SlidesRefusal, type SlidesServer } from "./slides-server.ts";
import type { StylePack } from "./style-pack.ts";
import { packOfTemplate } from "./template-shelf.ts";

type SlidesRequest = Pick<
  Send,
  "pptxSurface" | "pptxIsOwnFile" | "pptxOwnPath" | "pptxFileName" | "toolVisibilityProfile" | "pptxTranslation"
>;

type Deck = OpenDocument<DeckSession>;

/** The value for a deck of blank pages, in place of a style. */
export const BLANK_DECK = "blank";

interface OpenRequest {
  readonly workingPath: string;
  readonly createIfMissing?: boolean;
  readonly slideCount?: number;
  /** The style of a new presentation. */
  readonly style?: string;
}

const PRESENTATIONS: Editor = {
  kind: "pptx",
  noun: "presentation",
  notices: {
    notSaved: "演示文稿未能自动保存，请在编辑器中检查并保存。",
    lost: "演示文稿在保存前已被关闭，未保存的修改没有保留。",
  },
  isClosed,
  isClosing,
  isGone,
};

export class TurnSlides extends TurnDocument<DeckSession> {
  readonly #request: SlidesRequest;
  /** The presentations in a folder of the person's own that they let the agent change. */
  readonly #allowed = new Set<string>();

  constructor(backend: Backend, thread: Thread, reply: Reply, request: SlidesRequest) {
    super(backend, thread, reply, PRESENTATIONS, backend.slidesServer?.usage);
    this.#request = request;
  }

  /** Whether the request came from an editor, and only concerns its presentation. */
  get isConfined(): boolean {
    return this.#request.toolVisibilityProfile !== undefined;
  }

  /** The names of the tools that `showTools` can add. */
  get hiddenTools(): string[] {
    return this.document?.session.hiddenTools ?? [];
  }

  showTools(names: readonly string[]): void {
    this.opened.session.showTools(names);
  }

  /** Describes the open presentation to the model, together with the person's message. */
  get situation(): string {
    const { pptxSurface, pptxIsOwnFile, pptxOwnPath, pptxTranslation } = this.#request;
    const { coWriting, pptxLastModified } = this.thread;
    const facts = [
      pptxSurface &&
        (this.document
          ? `The presentation beside the conversation${this.fileName ? `, ${this.fileName},` : ""} is open for you; it needs no open_pptx.`
          : "The presentation beside the conversation has been closed since."),
      pptxIsOwnFile && this.document && "It is a file of their own, which they save themselves; it is not delivered.",
      pptxTranslation && `Translate exactly these pages, keeping their layout: ${JSON.stringify(pptxTranslation)}`,
      !this.document &&
        coWriting?.documentType === "pptx" &&
        `The person provided the presentation ${coWriting.copyPath}.`,
      !this.document && pptxOwnPath && this.#ownDeckNote(pptxOwnPath),
      !this.document &&
        pptxLastModified &&
        (pptxOwnPath
          ? `${pptxLastModified.path} was saved before that, and may be an earlier state of it.`
          : `The presentation saved last, to go on from, is ${pptxLastModified.path}.`),
    ].filter(Boolean);
    return facts.length > 0 ? `[System] ${facts.join(" ")}` : "";
  }

  #ownDeckNote(path: string): string {
    const { projectPath } = this.thread;
    const isWithin = liesIn(projectPath, path);
    const last = `The presentation that the person had last beside the conversation is ${isWithin ? pathFrom(projectPath, path) : path}.`;
    if (isWithin) return last;
    return `${last} It is a file of their own outside the project, which you can edit only while it is open there: if they mean it, ask them to open it.`;
  }

  /** Takes up the presentation that was beside the thread when the message was sent. Never fails. */
  async begin(surface = this.#request.pptxSurface): Promise<void> {
    if (!surface || !this.isAvailable) return;
    try {
      const session = await this.#lease(surface);
      const { pptxFileName: name, pptxIsOwnFile: isTheirs } = this.#request;
      await this.takeUp(session, compact({ path: await session.path(), name, isTheirs }));
    } catch (error) {
      await this.#server.usage.end(this.reply.invocationId);
      if (!(error instanceof SlidesRefusal)) return logFailure("taking up a presentation", error);
      // A rebuilt surface may show another presentation than the one to which an editor's request refers.
      if (error.currentSurface && !this.isConfined) await this.begin(error.currentSurface);
    }
  }

  /**
   * Opens a presentation. Each gets a lease of its own, so nothing is carried over from the one before. The style of a
   * new one is the person's choice, or else the model's. Returns how the model should go on.
   */
  async open({ style: wanted, ...request }: OpenRequest, signal: AbortSignal): Promise<string> {
    const { workingPath } = request;
    await this.deliverEdits();
    await this.leave();
    const isNew = !existsSync(workingPath);
    const isStyled = isNew && request.createIfMissing && wanted !== BLANK_DECK;
    const pack = isStyled ? await this.#packFor(wanted) : undefined;
    if (pack) await writeFile(workingPath, pack.template, { flag: "wx", mode: await newFileMode(workingPath) });
    try {
      const deck = await this.takeUp(await this.#lease(undefined), { path: workingPath });
      const open = (more?: JsonObject) =>
        deck.session.open(
          { ...(pack ? { workingPath } : compact(request)), ...more },
          isNew,
          signal,
          pack?.composition,
        );
      const surface = await (isNew || !this.#isTheirPlace(workingPath) ? open() : this.#openInPlace(workingPath, open));
      deck.path = await deck.session.path();
      if (isNew) deck.blank = { path: workingPath, content: await unlessMissing(readFile(workingPath)) };
      await this.#server.usage.begin(this.reply.invocationId, this.thread.id, surface);
      this.isLost = false;
      return pack
        ? `It is in the style "${pack.name}", and has no pages yet: make them with compose_deck.`
        : `${isNew ? "It has only blank pages: fill those before you append others. " : ""}Begin with get_deck_outline.`;
    } catch (error) {
      if (pack) await removeQuietly(workingPath);
      await this.leave();
      throw error;
    }
  }

  /**
   * Opens a file of the person's own to change it in place, to which they have agreed. Its earlier content is kept in
   * `input/`.
   */
  async #openInPlace<T>(path: string, open: (receipt: JsonObject) => Promise<T>): Promise<T> {
    this.#allowed.add(path);
    const original = await keepOriginal(this.backend, this.thread, path);
    return withCopyReceipt(path, original, open);
  }

  /**
   * A presentation of the person's own stays theirs wherever they save it. A new one doesn't become theirs by getting
   * its first file.
   */
  protected override isTheirsAt(path: string, { isTheirs, path: before }: Deck): boolean {
    return isTheirs || (before !== undefined && this.#isTheirPlace(path));
  }

  /**
   * Tells whether a file is the person's own. In a folder of theirs, agents make and copy presentations only in
   * `input/` and `output/`.
   */
  #isTheirPlace(path: string): boolean {
    const { projectPath, isOwnFolder } = this.thread;
    const isOurs = !isOwnFolder || /^(input|output)\//.test(pathFrom(projectPath, path));
    return !liesIn(projectPath, path) || !isOurs;
  }

  /** Saves the presentation. One that lies in `input/` is saved to a new file after the first edit. */
  protected override async write({ session, paths }: Deck): Promise<string> {
    const { workingPath, saveReceipt } = await session.save();
    const input = join(this.thread.projectPath, "input");
    for (const source of paths) {
      if (source !== workingPath && liesIn(input, source))
        await noteWorkingCopy(this.backend, this.thread, source, workingPath);
    }
    // The page confirms the save too, but it may be closed.
    if (saveReceipt)
      await confirmSave(this.backend, saveReceipt).catch((error) => logFailure("confirming a save", error));
    return workingPath;
  }

  protected override deliver(deck: Deck, path: string): void {
    if (!deck.isTheirs && !this.#allowed.has(path)) recordMadeFile(this.backend, this.thread, path);
    const roleOfOld = deck.session.editedAt > 0 ? "modified" : undefined;
    super.deliver(deck, path, { pptxArtifactRole: deck.blank ? "generated" : roleOfOld, pptxOpenMode: "editor" });
  }

  /**
   * The file of the last save that a page has confirmed since the edit, or else that of the edit if it was written
   * since: at a quit, a page may go before it can confirm.
   */
  protected override async savedSinceEdit(deck: Deck): Promise<string | undefined> {
    const { projectPath, pptxLastModified } = threadById(this.backend, this.thread.id);
    if (pptxLastModified && pptxLastModified.savedAt >= deck.session.editedAt)
      return join(projectPath, pptxLastModified.path);
    return super.savedSinceEdit(deck);
  }

  get #server(): SlidesServer {
    if (!this.backend.slidesServer) throw new Error("There is no slides editor here");
    return this.backend.slidesServer;
  }

  /** The template pack of a new presentation. The person's choice of a style comes before the model's. */
  async #packFor(wanted: string | undefined): Promise<(StylePack & { readonly name: string }) | undefined> {
    const { slideStyle: chosen } = this.thread;
    const style = slideStyle(chosen) ?? slideStyle(wanted);
    const own = slideStyle(chosen) ? undefined : await packOfTemplate(this.backend, chosen);
    if (own || !style) return own;
    // This is imported late: it loads the whole engine for presentations, for which the backend's start shouldn't wait.
    return { name: style.name[0], ...(await (await import("./style-pack.ts")).stylePack(style)) };
  }

  async #lease(surface: SurfaceHandle | undefined): Promise<DeckSession> {
    await this.#server.usage.begin(this.reply.invocationId, this.thread.id, surface);
    return DeckSession.begin(this.#server, this.thread, this.memory, surface);
  }
}
