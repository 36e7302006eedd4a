/** Lists the files that replies have produced. */
import type { ChatMessage, Delivery, Thread } from "../../../shared/conversation/index.ts";
import { fileNameOf, folderOf, isSamePath, normalizePath, resolveInProject, stemOf } from "../../../shared/index.ts";
import { type FileKind, fileKindOf } from "../file-face/index.ts";
import { type PagedDeck, pagedDecksOf } from "./slide-pages.ts";
import { t } from "./texts.ts";

export interface GeneratedFileEntry {
  readonly name: string;
  readonly path: string;
  readonly kind: FileKind;
  readonly fallbackGeneratedAt: number;
  /** The role of a presentation, for instance as the source of a copy. */
  readonly role?: NonNullable<Delivery["metadata"]>["pptxArtifactRole"] | "source";
  /**
   * The folder of a deck that consists of HTML pages, and has no file of its own. `path` is then that of its first
   * page.
   */
  readonly pptPagesDir?: string;
}

export function fileEntry(path: string, fallbackGeneratedAt: number): GeneratedFileEntry {
  return { name: fileNameOf(path) || t.unnamed(), path, kind: fileKindOf(path), fallbackGeneratedAt };
}

/** Removes duplicates. A file keeps the position of its first delivery, and gets the details of its last one. */
export function mergeGeneratedFiles(entries: readonly GeneratedFileEntry[]): GeneratedFileEntry[] {
  return [...new Map(entries.map((entry) => [normalizePath(entry.path), entry])).values()];
}

function deliveredIn({ type, extra }: ChatMessage): GeneratedFileEntry[] {
  const events = (type === "assistant" && extra?.sendFileReady?.events) || [];
  return events.flatMap(({ paths, timestamp, metadata }) =>
    paths.map((path) => ({ ...fileEntry(path, timestamp), role: metadata?.pptxArtifactRole })),
  );
}

/**
 * Whether a presentation was made from a deck's pages: it lies beside their folder, or is named after the folder around
 * them.
 */
function isFileOfDeck({ kind, path }: GeneratedFileEntry, { pagesDir }: PagedDeck): boolean {
  const home = folderOf(pagesDir);
  return kind === "ppt" && (isSamePath(folderOf(path), home) || stemOf(path) === fileNameOf(home));
}

/** The name of a deck, which is that of the folder around its pages. */
export function pagedDeckName({ pagesDir }: PagedDeck, projectPath = ""): string {
  const home = folderOf(pagesDir);
  const isUnnamed = isSamePath(home, projectPath) || fileNameOf(home) === "output";
  return isUnnamed ? t.deck() : fileNameOf(home);
}

function virtualDeckEntry(deck: PagedDeck, projectPath: string | undefined): GeneratedFileEntry | [] {
  const { pagesDir, slides } = deck;
  const [first] = slides;
  if (!first) return [];
  const name = pagedDeckName(deck, projectPath);
  return { name, path: first.htmlPath, kind: "ppt", fallbackGeneratedAt: first.updatedAt, pptPagesDir: pagesDir };
}

/**
 * All files of these messages: first the decks that have only pages so far, and then the delivered files. Pages of
 * decks aren't listed on their own.
 */
export function collectGeneratedFiles(
  messages: readonly ChatMessage[],
  projectPath: string | undefined,
): GeneratedFileEntry[] {
  const delivered = mergeGeneratedFiles(messages.flatMap(deliveredIn));
  const decks = pagedDecksOf(messages, projectPath);
  const isPage = ({ path }: GeneratedFileEntry) =>
    decks.some(({ slides }) => slides.some(({ htmlPath }) => isSamePath(htmlPath, path)));
  const virtual = decks
    .filter((deck) => !delivered.some((entry) => isFileOfDeck(entry, deck)))
    .flatMap((deck) => virtualDeckEntry(deck, projectPath));
  return [...virtual, ...delivered.filter((entry) => !isPage(entry))];
}

/** The presentation for which a thread was created, if this message announces it. */
export function coWritingFileEntry({ extra }: ChatMessage, thread: Thread | undefined) {
  if (thread?.origin !== "ai-co-writing") return undefined;
  const binding = thread.coWritingCopies?.find(({ requestId }) => requestId === extra?.coWritingRequestId);
  const [event] = extra?.sendFileReady?.events ?? [];
  if (!binding || !event || !/^(input|output)[\\/].+\.pptx$/i.test(binding.copyPath)) return undefined;
  const path = resolveInProject(binding.copyPath, thread.projectPath);
  if (!path || event.paths.length !== 1 || !isSamePath(event.paths[0] ?? "", path)) return undefined;
  const entry: GeneratedFileEntry = { ...fileEntry(path, event.timestamp), role: "source" };
  return { entry, binding };
}
