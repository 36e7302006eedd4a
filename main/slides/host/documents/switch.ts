/**
 * Opens another document in the same editor. It is first opened beside the old one. Then the old document is closed,
 * with questions to the person, and the binding changes in one synchronous step. Until that step everything can be
 * undone, and nothing after it.
 */
import { removeQuietly } from "../../../../machine/index.ts";
import type { SwitchHooks } from "../../../../pptx-runtime/mcp/index.ts";
import type { RenderSlide } from "../../../../pptx-runtime/render/index.ts";
import { CodedError, deferred, errorMessage, turnTaker } from "../../../../shared/index.ts";
import { emitHosted } from "../../../editor-surface/index.ts";
import { describeCopy } from "../agents/copy-access.ts";
import { releaseAiView } from "../ai/services.ts";
import { besideDeck, canonicalDeckPath, pickDeck, writeUntitledDraft } from "../files/deck-files.ts";
import { sendPublicApiEvent, sendRuntimeBootstrap } from "../messages/outgoing.ts";
import type { Editor, EditorFile } from "../state/editor.ts";
import type { SlidesHost } from "../state/host.ts";
import { logHost } from "../state/log.ts";
import { requireEntry } from "../state/lookups.ts";
import { raiseGeneration } from "../surface/events.ts";
import { closeEditorAccess } from "./close.ts";
import { findEditorOf, showOpenEditor } from "./opened-again.ts";
import { takeGrantedAlias } from "./path-aliases.ts";
import { openProvisionally, type ProvisionalDocument } from "./provisional.ts";

export type DocumentChoice =
  | { readonly kind: "current" | "picker" | "blank" }
  | { readonly kind: "path-alias"; readonly alias: string }
  | { readonly kind: "mcp-output"; readonly workingPath: string; readonly hooks: SwitchHooks };

export type DocumentOpenRequest = DocumentChoice & { readonly fitWidthPx: number; readonly expectedRevision: number };

type OpenedDocument = ReturnType<typeof describe>;

const SLIDES_A_GROUP = 8;

/**
 * Switches to another document. Null if the person has cancelled the picker or the close of the old document, or has
 * chosen a document that another editor shows.
 */
export async function switchDocument(
  host: SlidesHost,
  editor: Editor,
  request: DocumentOpenRequest,
): Promise<OpenedDocument | null> {
  const entry = requireEntry(host, editor);
  const oldAccess = host.registry.requireAccess(entry);
  // If the page has crashed meanwhile, its document belongs to the crash recovery.
  const isBound = () => host.registry.getForHost(editor.id) === entry && entry.accessToken === oldAccess;
  const assertUnchanged = () => {
    if (isBound() && host.workspace.documentMetrics(oldAccess).revision === request.expectedRevision) return;
    throw new CodedError("REVISION_CONFLICT", "The document changed during document switch preparation");
  };
  if (request.kind === "current") {
    // Agents can change the document while the page starts.
    await drawInTurns(host, oldAccess, (slides) => host.pictures.sendSlides(editor.id, slides));
    if (!isBound()) throw new CodedError("REVISION_CONFLICT", "The editor moved to another document while it opened");
    return describe(host, oldAccess, editor.file);
  }

  assertUnchanged();
  const chosen = await chooseFile(host, editor, request);
  if (chosen === undefined) return null;
  const file = { path: await canonicalDeckPath(chosen), untitled: request.kind === "blank" };
  let target: ProvisionalDocument | undefined;
  try {
    assertUnchanged();
    if (!editor.file.untitled && file.path === editor.file.path) return describe(host, oldAccess, file);
    // An agent's copy is opened here even if another editor shows it.
    const shown = request.kind === "mcp-output" ? undefined : findEditorOf(host, file.path);
    if (shown) {
      showOpenEditor(shown);
      return null;
    }
    target = await openProvisionally(host, editor, file.path, request.fitWidthPx);
    await drawInTurns(host, target.accessToken);
    // The new deck is rendered first. If that fails, the old one stays open.
    const opened = describe(host, target.accessToken, file);
    assertUnchanged();
    const hooks = request.kind === "mcp-output" ? request.hooks : undefined;
    await hooks?.prepare(describeCopy(host, editor, target.accessToken, file.path));
    assertUnchanged();
    emitHosted(editor.hosted, { kind: "binding-will-change" });
    if (!(await closeEditorAccess(host, editor, "document-switch", hooks))) {
      emitHosted(editor.hosted, { kind: "binding-change-cancelled" });
      return null;
    }
    commit(host, editor, oldAccess, target, file);
    hooks?.commit();
    raiseGeneration(host, editor);
    await announce(host, editor, opened);
    return opened;
  } finally {
    await target?.releaseIfUncommitted();
    if (file.untitled && editor.file !== file) await removeQuietly(file.path);
  }
}

async function chooseFile(host: SlidesHost, editor: Editor, request: DocumentOpenRequest): Promise<string | undefined> {
  if (request.kind === "mcp-output") return request.workingPath;
  if (request.kind === "path-alias") return takeGrantedAlias(host, editor, request.alias);
  return request.kind === "picker" ? pickDeck(host, editor.window, besideDeck(editor)) : writeUntitledDraft(host);
}

/** Sends the first slide to a page that has just opened its file, which would otherwise have to ask for it. */
export function sendFirstSlide({ workspace, pictures, registry }: SlidesHost, { id }: Editor): void {
  const access = registry.getForHost(id)?.accessToken;
  if (access === undefined || workspace.documentMetrics(access).slideCount === 0) return;
  pictures.sendSlides(id, [workspace.renderSlide(access, 0)]);
}

/**
 * Renders a deck's slides ahead of time, since a long deck takes a second. They are cached for the description of the
 * deck. The first slide is sent by itself, since the person is waiting for it. The others are sent in groups, because
 * each message interrupts the page's work.
 */
async function drawInTurns({ workspace }: SlidesHost, access: string, take?: (slides: readonly RenderSlide[]) => void) {
  const takeTurns = turnTaker();
  let drawn: RenderSlide[] = [];
  for (let index = 0; index < workspace.documentMetrics(access).slideCount; index++) {
    drawn.push(workspace.renderSlide(access, index));
    if (index % SLIDES_A_GROUP === 0) {
      take?.(drawn);
      drawn = [];
    }
    await takeTurns();
  }
  take?.(drawn);
}

function describe({ workspace }: SlidesHost, access: string, { path, untitled }: EditorFile) {
  const { slides, sizeEmu } = workspace.querySnapshot(access);
  return { path: untitled ? "" : path, slides: [...slides], size: sizeEmu };
}

function commit(host: SlidesHost, editor: Editor, oldAccess: string, target: ProvisionalDocument, file: EditorFile) {
  host.router.releaseBinding(editor.id, oldAccess);
  host.registry.replaceBinding(requireEntry(host, editor), oldAccess, target.accessToken, target.viewToken);
  target.commit();
  releaseAiView(host, editor.id);
  host.playback.revokeView(editor.id);
  editor.file = file;
  editor.hasSwitchedDocument = true;
  editor.mounted.reject(new Error("Document changed while the PPTX copy was opening"));
  editor.mounted = deferred();
  delete editor.openError;
  editor.publicApiEventSequence = 0;
  host.lastFocused = editor;
}

/** Tells the other parts of the program about the new document. If that fails, the switch is still valid. */
async function announce(host: SlidesHost, editor: Editor, opened: OpenedDocument): Promise<void> {
  const tasks = {
    "runtime-bootstrap": () => sendRuntimeBootstrap(host, editor),
    "opened-event": () => sendPublicApiEvent(host, editor, "onOpened", opened),
    "recent-file-update": () => editor.file.untitled || host.recentFiles.add(editor.file.path),
  };
  for (const [name, run] of Object.entries(tasks)) {
    try {
      await run();
    } catch (error) {
      logHost(`post-switch task ${name} failed: ${errorMessage(error)}`, "WARN");
    }
  }
}
