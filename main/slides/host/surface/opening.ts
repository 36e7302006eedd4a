import { realpath, stat } from "node:fs/promises";
import { join } from "node:path";
import { liesInFolder } from "../../../../machine/index.ts";
import { ended } from "../../../../shared/index.ts";
import { verifyPptxArtifactAttestation } from "../../../../shared/office-tokens/index.ts";
import type { HostedEditorSnapshot } from "../../../../shared/surfaces/index.ts";
import {
  type HostedEditorOpenRequest,
  hostedSnapshot,
  newHosted,
  spendAttestation,
} from "../../../editor-surface/index.ts";
import { randomToken } from "../../ipc/index.ts";
import { cannotOpen } from "../dialogs/questions.ts";
import { loadEditor } from "../editors/admission.ts";
import { destroyEditor } from "../editors/release.ts";
import { canonicalDeckPath, editorFileAt, isDeckName, pickDeck, writeUntitledDraft } from "../files/deck-files.ts";
import { assertActive, type SaveOrigin, type SlidesHost } from "../state/host.ts";
import type { HostedEditor } from "../state/hosted.ts";
import { accessOf } from "../state/lookups.ts";
import { namesOf } from "./events.ts";
import { createHostedView } from "./views.ts";

/** Lets the person pick a presentation. Undefined if they cancel. */
export function pickHostedDeck(host: SlidesHost, shellKey: string): Promise<string | undefined> {
  return pickDeck(host, host.shellWindows.get(shellKey));
}

/** Issues a grant for a path of the main process itself, such as one from the command line. */
export async function issueHostedOpenGrant(host: SlidesHost, filePath: string): Promise<string> {
  assertActive(host);
  return host.openGrants.issue(await canonicalDeckPath(filePath, "granted"));
}

/**
 * Creates an editor in a view of a shell window. Resolves when its page has loaded. The page then opens the deck
 * itself, and an event reports the result.
 */
export async function createHostedEditor(
  host: SlidesHost,
  request: HostedEditorOpenRequest,
  shellKey: string,
): Promise<HostedEditorSnapshot> {
  assertActive(host);
  const { path, origin } = await resolveSource(host, request);
  const file = editorFileAt(path);
  const { editor, view } = await createHostedView(host, shellKey, { file });
  const hosted: HostedEditor = {
    shellKey,
    editor,
    view,
    ...newHosted(randomToken("hosted", 18), namesOf(file)),
    presenting: false,
    reclaiming: false,
    lastActivityAt: 0,
    aiEditingActive: false,
  };
  editor.hosted = hosted;
  host.hosted.set(hosted.identity.handle, hosted);
  if (origin) host.saveOrigins.set(editor.actor.actorId, origin);
  try {
    await Promise.all([loadEditor(host, editor), refuseBroken(host, path)]);
    if (hosted.rendererState === "failed-terminal") throw new Error("PPTX 编辑器初始化失败");
    return hostedSnapshot(hosted);
  } catch (error) {
    const access = accessOf(host, editor);
    destroyEditor(host, editor);
    if (access) await ended(host.workspace.beginCloseAccess(access, "window-create-failed"));
    throw error;
  }
}

/** Refuses a broken file. The page would find the error, too, but only seconds later. */
async function refuseBroken({ workspace }: SlidesHost, path: string): Promise<void> {
  try {
    await workspace.prepareOpen(path);
  } catch (cause) {
    throw cannotOpen(path, cause);
  }
}

async function resolveSource(
  host: SlidesHost,
  request: HostedEditorOpenRequest,
): Promise<{ path: string; origin?: SaveOrigin }> {
  if (request.source === "artifact-attestation") return resolveAttestedFile(host, request.attestation);
  if (request.source === "open-grant") return { path: host.openGrants.consume(request.grantId) };
  return { path: await canonicalDeckPath(await writeUntitledDraft(host)) };
}

/** Checks an attestation. If it names a thread, the editor's saves belong to that thread. */
async function resolveAttestedFile(
  { processSecret: secret, consumedAttestations: consumed, savePolicy }: SlidesHost,
  token: string,
): Promise<{ path: string; origin?: SaveOrigin }> {
  const attestations = { noun: "PPTX", verify: verifyPptxArtifactAttestation, secret, consumed };
  const { filePath, projectPath, saveWorkspacePath, sourceRole, threadId } = spendAttestation(attestations, token);
  const [path, project] = await Promise.all([realpath(filePath), realpath(projectPath)]);
  if (!liesInFolder(path, project) || !isDeckName(path)) {
    throw new Error("PPTX artifact attestation does not resolve to a project PPTX");
  }
  if (!(await stat(path)).isFile()) throw new Error("PPTX artifact attestation target is not a regular file");
  if (saveWorkspacePath && sourceRole) {
    const grant = { workspacePath: saveWorkspacePath, sourceRole, readRoot: project, threadId };
    await savePolicy.registerSource(path, grant);
    if (threadId) return { path, origin: { threadId, workspacePath: await realpath(saveWorkspacePath) } };
  } else if (liesInFolder(path, join(project, "input"))) {
    await savePolicy.registerSource(path, { workspacePath: project, sourceRole: "input" });
  }
  return { path };
}
