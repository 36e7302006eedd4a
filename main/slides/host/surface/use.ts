/** Finds hosted editors for agents and the shell, and determines whether they are in use. */
import { realpath } from "node:fs/promises";
import type { DesktopPage } from "@quorvel/desktop";
import { SLIDES_FIT_WIDTH_PX } from "../../../../pptx-runtime/contract/index.ts";
import type { OpenedCopyAccess, SwitchContext, SwitchHooks } from "../../../../pptx-runtime/mcp/index.ts";
import type { HostedEditorActivity, HostedEditorIdentity } from "../../../editor-surface/index.ts";
import { readOpenedCopyAccess } from "../agents/working-copies.ts";
import { isPausedForConflict } from "../autosave/autosave.ts";
import { findEditorOf, showOpenEditor } from "../documents/opened-again.ts";
import { switchDocument } from "../documents/switch.ts";
import { canonicalDeckPath } from "../files/deck-files.ts";
import type { SlidesHost } from "../state/host.ts";
import { assertNotReclaiming, findHosted, requireHosted } from "../state/hosted.ts";
import { accessOf, metricsOf, needsPlace } from "../state/lookups.ts";

/** Shows the editor that has a file open, since the person has opened the file again. Returns whether there is one. */
export async function showIfOpen(host: SlidesHost, filePath: string): Promise<HostedEditorIdentity | undefined> {
  const editor = findEditorOf(host, await canonicalDeckPath(filePath));
  if (editor) showOpenEditor(editor);
  return editor?.hosted?.identity;
}

export function getHostedPage(host: SlidesHost, identity: HostedEditorIdentity): DesktopPage {
  return requireHosted(host, identity).editor.page;
}

export function resolveHostedAccessToken(host: SlidesHost, identity: HostedEditorIdentity): string | undefined {
  const hosted = findHosted(host, identity);
  return hosted && accessOf(host, hosted.editor);
}

/** The id of an editor's document. Undefined until its page has opened one. */
export function getHostedDocumentId(host: SlidesHost, identity: HostedEditorIdentity): string | undefined {
  return metricsOf(host, requireHosted(host, identity).editor)?.documentId;
}

export function getHostedActivity(host: SlidesHost, identity: HostedEditorIdentity): HostedEditorActivity {
  const { editor, lastActivityAt, aiEditingActive, rendererState } = requireHosted(host, identity);
  const access = accessOf(host, editor);
  const hasAgent = access !== undefined && host.mcpRequestSources.has(access);
  return {
    lastActivityAt,
    busy: hasAgent || aiEditingActive || editor.crashHandling || host.presentations.owns(editor.id),
    canAutoClose: !needsPlace(host, editor) && rendererState === "ready" && !isPausedForConflict(host, editor),
    isInUse: editor.page.isInUse,
  };
}

export function noteAgentRequest(host: SlidesHost, access: string, active: boolean): void {
  if (active) host.mcpRequestSources.add(access);
  else host.mcpRequestSources.delete(access);
  for (const hosted of host.hosted.values()) {
    if (accessOf(host, hosted.editor) === access) hosted.lastActivityAt = Date.now();
  }
}

/** Returns an agent's access to a file that a hosted editor shows. Resolves once the editor's page shows it. */
export async function getHostedPptxAccessForMcp(
  host: SlidesHost,
  identity: HostedEditorIdentity,
  path: string,
): Promise<OpenedCopyAccess> {
  const { editor } = requireHosted(host, identity);
  const copy = await readOpenedCopyAccess(host, editor, await realpath(path));
  requireHosted(host, identity);
  return copy;
}

/**
 * Opens an agent's working copy in a hosted editor. The person isn't asked about the previous deck: it is saved, or the
 * switch fails.
 */
export async function switchHostedPptxForMcp(
  host: SlidesHost,
  identity: HostedEditorIdentity,
  workingPath: string,
  { expectedDocumentId, expectedRevision }: Pick<SwitchContext, "expectedDocumentId" | "expectedRevision">,
  hooks: SwitchHooks,
): Promise<OpenedCopyAccess> {
  const hosted = requireHosted(host, identity);
  const { editor } = hosted;
  assertNotReclaiming(hosted);
  const shown = metricsOf(host, editor);
  if (shown?.documentId !== expectedDocumentId || shown.revision !== expectedRevision) {
    throw new Error("PPT source document changed before switching");
  }
  const release = host.reloads.hold();
  try {
    const request = {
      kind: "mcp-output",
      workingPath,
      hooks,
      expectedRevision,
      fitWidthPx: SLIDES_FIT_WIDTH_PX,
    } as const;
    if (!(await switchDocument(host, editor, request))) {
      throw new Error("PPT document switch was cancelled; previous document retained");
    }
    return await readOpenedCopyAccess(host, editor, workingPath);
  } finally {
    release();
  }
}
