/** A turn's work in the slides editor: which presentation it holds, and what becomes of that when it ends. */

import { existsSync } from "node:fs";
import { readFile, stat, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { AgentToolDef, JsonObject } from "../../../ai-core/index.ts";
import { removeQuietly, unlessMissing } from "../../../pptx-runtime/host-services/index.ts";
import type { Send, Thread } from "../../../shared/conversation/index.ts";
import { compact, errorMessage, fileNameOf } from "../../../shared/index.ts";
import { slideStyle } from "../../../shared/slide-styles/index.ts";
import type { SurfaceHandle } from "../../../shared/surfaces/index.ts";
import { type Backend, logFailure } from "../../base/index.ts";
import { liesIn, newFileMode, noteMade, pathFrom } from "../../files/index.ts";
import { type Reply, threadById } from "../../threads/index.ts";
import { deliverOnceDecided, unlessGone } from "../closing.ts";
import { DocumentMemory } from "../document-memory.ts";
import type { ToolResult } from "../mcp-connection.ts";
import type { OpenDocument } from "../open-document.ts";
import { RenamedFiles } from "../renamed-files.ts";
import { confirmSave } from "../saves.ts";
import { DeckSession, isClosing, isGone } from "./deck-session.ts";
import { SlidesRefusal, type SlidesServer } from "./slides-server.ts";
import type { StylePack } from "./style-pack.ts";
import { packOfTemplate } from "./template-shelf.ts";

type SlidesRequest = Pick<
  Send,
  "pptxSurface" | "pptxIsOwnFile" | "pptxOwnPath" | "pptxFileName" | "toolVisibilityProfile" | "pptxTranslation"
>;

interface Deck {
  readonly session: DeckSession;
  /** The blank file that it began as, when this turn made it. */
  readonly blank?: string | undefined;
  /** What that file held, when it had a style's pages. */
  readonly template?: Uint8Array | undefined;
  /** What it held in any case. */
  blankContent?: Uint8Array | undefined;
  /** As it was opened, and as it has been saved. The file of a surface is known only once it is saved. */
  readonly paths: Set<string>;
  /** Where the agent believes it to be. */
  path?: string | undefined;
  /** A file of the person's own, outside the project: the edits stay in the editor for them to save. */
  isTheirs?: boolean | undefined;
  /** The person has made it that in this answer, by saving it there. */
  hasBecomeTheirs?: boolean;
  isDelivered: boolean;
  /** When the agent last began to do something with it. */
  usedAt?: number;
}

/** In place of a style: pages without anything on them. */
export const BLANK_DECK = "blank";

interface OpenRequest {
  readonly workingPath: string;
  readonly createIfMissing?: boolean;
  readonly slideCount?: number;
  /** Of a new one. */
  readonly style?: string;
}

const NOT_SAVED_NOTICE = "演示文稿未能自动保存，请在编辑器中检查并保存。";
const LOST_NOTICE = "演示文稿在保存前已被关闭，未保存的修改没有保留。";

const CLOSED =
  "The person has closed the presentation. Edits of yours that they didn't save with it are gone. If you still need it, open it again with open_pptx, with createIfMissing if it was new, and read it first.";

const isClosed = (error: unknown) => /PPTX_DOCUMENT_CLOSED|NO_BOUND_PPT_SESSION/.test(errorMessage(error));

export class TurnSlides implements OpenDocument {
  readonly #backend: Backend;
  readonly #thread: Thread;
  readonly #reply: Reply;
  readonly #request: SlidesRequest;
  readonly #memory: DocumentMemory;
  readonly #renamed: RenamedFiles;
  #deck: Deck | undefined;
  /** The person has closed the last one without saving what the agent had done. */
  isLost = false;
  #isOver = false;

  constructor(backend: Backend, thread: Thread, reply: Reply, request: SlidesRequest) {
    this.#backend = backend;
    this.#thread = thread;
    this.#reply = reply;
    this.#request = request;
    this.#memory = new DocumentMemory(backend, thread, "pptx");
    this.#renamed = new RenamedFiles(thread);
  }

  get isAvailable(): boolean {
    return this.#backend.slidesServer !== undefined;
  }

  /** The request came from an editor, and is about its presentation alone. */
  get isConfined(): boolean {
    return this.#request.toolVisibilityProfile !== undefined;
  }

  get tools(): AgentToolDef[] {
    return this.#deck?.session.tools ?? [];
  }

  get fileName(): string | undefined {
    const path = [...(this.#deck?.paths ?? [])].at(-1);
    return path === undefined ? this.#request.pptxFileName : fileNameOf(path);
  }

  /** The names of those that `showTools` can add. */
  get hiddenTools(): string[] {
    return this.#deck?.session.hiddenTools ?? [];
  }

  showTools(names: readonly string[]): void {
    this.#openDeck.session.showTools(names);
  }

  /** For the model, with the person's message. */
  get situation(): string {
    const { pptxSurface, pptxIsOwnFile, pptxOwnPath, pptxTranslation } = this.#request;
    const { coWriting, pptxLastModified } = this.#thread;
    const facts = [
      pptxSurface &&
        (this.#deck
          ? `The presentation beside the conversation${this.fileName ? `, ${this.fileName},` : ""} is open for you; it needs no open_pptx.`
          : "The presentation beside the conversation has been closed since."),
      pptxIsOwnFile && this.#deck && "It is a file of their own, which they save themselves; it is not delivered.",
      pptxTranslation && `Translate exactly these pages, keeping their layout: ${JSON.stringify(pptxTranslation)}`,
      !this.#deck &&
        coWriting?.documentType === "pptx" &&
        `The person provided the presentation ${coWriting.copyPath}.`,
      !this.#deck && pptxOwnPath && this.#ownDeckNote(pptxOwnPath),
      !this.#deck &&
        pptxLastModified &&
        (pptxOwnPath
          ? `${pptxLastModified.path} was saved before that, and may be an earlier state of it.`
          : `The presentation saved last, to go on from, is ${pptxLastModified.path}.`),
    ].filter(Boolean);
    return facts.length > 0 ? `[System] ${facts.join(" ")}` : "";
  }

  #ownDeckNote(path: string): string {
    const { projectPath } = this.#thread;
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
      const isTheirs = this.#request.pptxIsOwnFile;
      this.#deck = { session, paths: new Set(), path: await session.path(), isTheirs, isDelivered: false };
    } catch (error) {
      await this.#server.usage.end(this.#reply.invocationId);
      if (!(error instanceof SlidesRefusal)) return logFailure("taking up a presentation", error);
      // A rebuilt surface may show another presentation than the one that an editor's request was about.
      if (error.currentSurface && !this.isConfined) await this.begin(error.currentSurface);
    }
  }

  /**
   * Each presentation gets a lease of its own, so nothing of the one before has to be carried over. The style of a new
   * one is the person's choice, or else the model's. Answers how the model goes on.
   */
  async open({ style: wanted, ...request }: OpenRequest, signal: AbortSignal): Promise<string> {
    const { workingPath } = request;
    await this.deliverEdits();
    await this.#leave();
    const blank = existsSync(workingPath) ? undefined : workingPath;
    const isStyled = blank && request.createIfMissing && wanted !== BLANK_DECK;
    const pack = isStyled ? await this.#packFor(wanted) : undefined;
    if (pack) await writeFile(workingPath, pack.template, { flag: "wx", mode: await newFileMode(workingPath) });
    const session = await this.#lease(undefined);
    const deck: Deck = { session, blank, template: pack?.template, paths: new Set([workingPath]), isDelivered: false };
    this.#deck = deck;
    try {
      const surface = await session.open(
        pack ? { workingPath } : compact(request),
        blank !== undefined,
        signal,
        pack?.composition,
      );
      deck.path = await session.path();
      if (blank) deck.blankContent = await unlessMissing(readFile(blank));
      await this.#server.usage.begin(this.#reply.invocationId, this.#thread.id, surface);
      this.isLost = false;
      return pack
        ? `It is in the style "${pack.name}", and has no pages yet: make them with compose_deck.`
        : `${blank ? "It has only blank pages: fill those before you append others. " : ""}Begin with get_deck_outline.`;
    } catch (error) {
      if (pack) await removeQuietly(workingPath);
      await this.#leave();
      throw error;
    }
  }

  /** For a model that asks for a presentation which has another name by now. */
  async whereabouts(path: string): Promise<string | undefined> {
    const isOpen = await this.#follow();
    return this.#renamed.whereabouts(path, isOpen ? this.#deck?.path : undefined);
  }

  /** What the model has to hear before it goes on. */
  async news(): Promise<string | undefined> {
    await this.#follow();
    return this.#renamed.takeNews();
  }

  /** To the file that it has been saved to since. Answers whether it is still open. */
  async #follow(): Promise<boolean> {
    const deck = this.#deck;
    const path = await deck?.session.path();
    if (deck && path !== undefined) await this.#goOnAt(deck, path);
    return path !== undefined;
  }

  async #goOnAt(deck: Deck, path: string): Promise<void> {
    const before = deck.path;
    deck.path = path;
    if (before === undefined || before === path) return;
    const isTheirs = this.#isTheirPlace(path);
    deck.hasBecomeTheirs ||= isTheirs && !deck.isTheirs;
    deck.isTheirs ||= isTheirs;
    deck.isDelivered = false;
    deck.paths.delete(path);
    deck.paths.add(before).add(path);
    this.#renamed.note(before, path, deck.isTheirs);
    // Whoever came upon it later would take it for the work.
    if (deck.blank !== before || !deck.blankContent) return;
    if ((await unlessMissing(readFile(before)))?.equals(deck.blankContent)) await removeQuietly(before);
  }

  /** In a folder of the person's own, agents make and copy presentations in these two places only. */
  #isTheirPlace(path: string): boolean {
    const { projectPath, isOwnFolder } = this.#thread;
    const isOurs = !isOwnFolder || /^(input|output)\//.test(pathFrom(projectPath, path));
    return !liesIn(projectPath, path) || !isOurs;
  }

  noteAnswersRead(): void {
    this.#deck?.session.noteAnswersRead();
  }

  async call(tool: AgentToolDef, input: JsonObject): Promise<ToolResult> {
    const deck = this.#openDeck;
    const begunAt = Date.now();
    try {
      const result = await deck.session.call(tool, input);
      deck.usedAt = begunAt;
      return result;
    } catch (error) {
      if (!isClosed(error)) throw error;
      await this.deliverEdits();
      throw new Error(CLOSED, { cause: error });
    } finally {
      if (deck.session.isEdited) this.#reply.noteChange(deck, this.fileName ?? "a presentation");
    }
  }

  /** Answers the path that was saved to, which is a new one after the first edit. */
  async save(): Promise<string> {
    const deck = this.#openDeck;
    await this.#follow();
    if (deck.isTheirs) throw new Error("It is the person's own file. Your edits are in the editor, where they save it");
    const { isEdited } = deck.session;
    const { workingPath, saveReceipt } = await deck.session.save();
    if (isEdited) this.#reply.noteChange(deck, fileNameOf(workingPath));
    // The page confirms it too, but may be closed.
    if (saveReceipt)
      await confirmSave(this.#backend, saveReceipt).catch((error) => logFailure("confirming a save", error));
    // The person has just saved it to a place of their own, where later saves are theirs.
    if (this.#isTheirPlace(workingPath)) await this.#goOnAt(deck, workingPath);
    deck.path = workingPath;
    this.#deliver(deck, workingPath);
    return workingPath;
  }

  #deliver(deck: Deck, path: string): void {
    if (!deck.isDelivered || !deck.paths.has(path)) {
      const pptxArtifactRole = deck.blank ? "generated" : "modified";
      const quietly = deck.session.isBeingClosed ? { isQuiet: true } : {};
      const metadata = { pptxArtifactRole, pptxOpenMode: "editor", ...quietly } as const;
      this.#reply.add({ type: "send_file_ready", paths: [path], metadata });
    }
    if (!deck.isTheirs) noteMade(this.#backend, this.#thread, path);
    deck.paths.add(path);
    deck.isDelivered = true;
  }

  /** Answers the paths that the delivered presentation goes by. */
  async deliverEdits(): Promise<string[]> {
    const deck = this.#deck;
    try {
      await this.#follow();
      if (deck?.isTheirs) await deck.session.commit();
      else if (deck?.session.isEdited) await this.save();
      if (deck?.hasBecomeTheirs && deck.session.isEdited && deck.path) this.#deliver(deck, deck.path);
    } catch (error) {
      if (!deck || !isClosed(error)) throw error;
      await this.#deliverClosed(deck);
    }
    return deck?.isDelivered ? [...deck.paths] : [];
  }

  /** For a turn that waits for the person, who may want to edit meanwhile. */
  async pause(): Promise<void> {
    await this.#deck?.session.commit().catch((error) => logFailure("committing a run", error));
  }

  /** Work that was broken off stays in the editor, one undo away, and is not delivered. Never fails. */
  async finish(isComplete: boolean, parting: AbortSignal): Promise<void> {
    try {
      await (isComplete ? this.#deliverLast(parting) : this.pause());
      if (this.isLost) this.#reply.add({ type: "system_info", notice: { variant: "warning", content: LOST_NOTICE } });
    } catch (error) {
      logFailure("saving a presentation", error);
      this.#reply.add({ type: "system_info", notice: { variant: "warning", content: NOT_SAVED_NOTICE } });
    }
    this.#isOver = true;
    await unlessGone(this.#deck?.session, this.#leave(), parting);
  }

  async #deliverLast(parting: AbortSignal): Promise<void> {
    const deck = this.#deck;
    if (!deck) return;
    const { session } = deck;
    const delivery = {
      deliver: () => this.deliverEdits(),
      isClosing,
      isGone: (error: unknown) => isGone(error, session.isBeingClosed),
      deliverClosed: () => this.#deliverClosed(deck),
    };
    await deliverOnceDecided(session, delivery, parting);
  }

  /** The person was asked whether to save it. */
  async #deliverClosed(deck: Deck): Promise<void> {
    if (!deck.session.isEdited) return;
    deck.session.isEdited = false;
    deck.session.isBeingClosed = true;
    const saved = deck.isTheirs ? undefined : await this.#savedSinceUse(deck);
    this.isLost = !deck.isTheirs && !saved;
    if (saved) {
      this.#deliver(deck, saved);
    } else if (deck.blank && deck.template) {
      const left = await unlessMissing(readFile(deck.blank));
      // Nobody has a use for a style's empty pages.
      if (left?.equals(deck.template)) await removeQuietly(deck.blank);
    }
  }

  async #savedSinceUse({ path, usedAt = 0 }: Deck): Promise<string | undefined> {
    const { projectPath, pptxLastModified } = threadById(this.#backend, this.#thread.id);
    if (pptxLastModified && pptxLastModified.savedAt >= usedAt) return join(projectPath, pptxLastModified.path);
    // A page that would have told of the save goes with a quit.
    const file = path === undefined ? undefined : await unlessMissing(stat(path));
    return file && file.mtimeMs >= usedAt ? path : undefined;
  }

  get #server(): SlidesServer {
    if (!this.#backend.slidesServer) throw new Error("There is no slides editor here");
    return this.#backend.slidesServer;
  }

  /** The person's own choice goes before the model's. */
  async #packFor(wanted: string | undefined): Promise<(StylePack & { readonly name: string }) | undefined> {
    const { slideStyle: chosen } = this.#thread;
    const style = slideStyle(chosen) ?? slideStyle(wanted);
    const own = slideStyle(chosen) ? undefined : await packOfTemplate(this.#backend, chosen);
    if (own || !style) return own;
    // It brings the whole engine for presentations, for which the backend's start doesn't wait.
    return { name: style.name[0], ...(await (await import("./style-pack.ts")).stylePack(style)) };
  }

  get #openDeck(): Deck {
    if (!this.#deck) throw new Error("No presentation is open");
    return this.#deck;
  }

  async #lease(surface: SurfaceHandle | undefined): Promise<DeckSession> {
    await this.#server.usage.begin(this.#reply.invocationId, this.#thread.id, surface);
    const session = await DeckSession.begin(this.#server, this.#thread, this.#memory, surface);
    if (!this.#isOver) return session;
    await session.end();
    throw new Error("The turn has ended");
  }

  async #leave(): Promise<void> {
    const deck = this.#deck;
    this.#deck = undefined;
    await deck?.session.end();
    await this.#backend.slidesServer?.usage.end(this.#reply.invocationId);
  }
}
