/** Saves a changed deck to its own file after a pause in the editing. */
import { writeObstacle } from "../../../../machine/index.ts";
import { SLIDES_CHANNELS } from "../../../../pptx-runtime/contract/index.ts";
import { errorCode } from "../../../../shared/index.ts";
import { flushEditor } from "../flush/flush.ts";
import type { AutoSavePolicy } from "../preferences/ui-preference-store.ts";
import type { Editor } from "../state/editor.ts";
import type { SlidesHost } from "../state/host.ts";
import { logHost } from "../state/log.ts";
import { accessOf, editorsOfDocument, isLive, metricsOf, needsPlace, writingEditors } from "../state/lookups.ts";
import { saveKeepingEarlier } from "./earlier-version.ts";
import { backOff, dirtySince, forgetAllBut, isDue } from "./timing.ts";

const CONFLICTS = new Set(["EXTERNAL_MODIFICATION", "PERSISTENCE_QUARANTINED", "PERSISTENCE_COMMIT_UNCERTAIN"]);

interface DocumentStatus {
  readonly documentId: string;
  readonly revision: number;
  readonly dirty: boolean;
}

interface Group {
  readonly access: string;
  readonly views: { readonly editor: Editor; readonly access: string }[];
}

export async function runAutoSavePass(host: SlidesHost, now: number): Promise<void> {
  const policy = await host.preferences.getAutoSave();
  if (!policy.enabled) return;
  const groups = groupByDocument(host, policy);
  for (const [documentId, group] of groups) {
    const editors = group.views.map(({ editor }) => editor);
    await saveIfDue(host, group, now).catch((error) => noteFailure(host, documentId, editors, error, now));
  }
  forgetAllBut(host.autoSaveStates, groups);
}

/** Saves without a question, but only if no other program has changed the file. */
export async function saveWithoutAsking(host: SlidesHost, editor: Editor): Promise<void> {
  const access = accessOf(host, editor);
  if (access === undefined) return;
  const { dirty, documentId } = host.workspace.persistenceStatus(access);
  if (!dirty) return;
  await assertUnchangedByOthers(host, documentId);
  await host.workspace.save(access, undefined, { ifUnchanged: true });
}

/**
 * Checks a file before a save that the person hasn't requested. If another program has changed it, this throws, and the
 * person is told.
 */
export async function assertUnchangedByOthers(host: SlidesHost, documentId: string): Promise<void> {
  try {
    await host.workspace.assertUnchangedElsewhere(documentId);
  } catch (error) {
    const now = Date.now();
    const editors = editorsOfDocument(host, documentId);
    const access = editors[0] && accessOf(host, editors[0]);
    if (access && !host.autoSaveStates.has(documentId))
      resetAutoSave(host, host.workspace.persistenceStatus(access), now);
    noteFailure(host, documentId, editors, error, now);
    throw error;
  }
}

export function isPausedForConflict(host: SlidesHost, editor: Editor): boolean {
  const documentId = metricsOf(host, editor)?.documentId;
  return documentId !== undefined && host.autoSaveStates.get(documentId)?.pausedForConflict === true;
}

/** Restarts a document's timer, which also ends a pause after a conflict. */
export function resetAutoSave({ autoSaveStates }: SlidesHost, status: DocumentStatus, now: number): void {
  if (status.dirty) autoSaveStates.set(status.documentId, dirtySince(now, status.revision));
  else autoSaveStates.delete(status.documentId);
}

export function resetAutoSaveOnPreferenceChange(host: SlidesHost, now: number): void {
  host.autoSaveStates.clear();
  for (const editor of host.editors.values()) {
    const access = host.registry.getForHost(editor.id)?.accessToken;
    if (access && metricsOf(host, editor)) resetAutoSave(host, host.workspace.persistenceStatus(access), now);
  }
}

export function broadcastAutoSavePolicy(host: SlidesHost, { enabled, preferenceVersion }: AutoSavePolicy): void {
  for (const editor of writingEditors(host).filter(({ actor }) => actor.kind === "human")) {
    editor.autoSaveObservedVersion = preferenceVersion;
    editor.page.send(SLIDES_CHANNELS.autoSavePreference, enabled);
  }
  if (!enabled) host.autoSaveStates.clear();
}

function groupByDocument(host: SlidesHost, policy: AutoSavePolicy): Map<string, Group> {
  const groups = new Map<string, Group>();
  for (const editor of writingEditors(host)) {
    if (needsPlace(host, editor) || !knowsPolicy(editor, policy)) continue;
    const access = host.registry.getForHost(editor.id)?.accessToken;
    const documentId = metricsOf(host, editor)?.documentId;
    if (!access || !documentId) continue;
    const group = groups.get(documentId) ?? { access, views: [] };
    group.views.push({ editor, access });
    groups.set(documentId, group);
  }
  return groups;
}

/**
 * Whether the page knows the present preference. If not, it may still show that autosave is off, and its document isn't
 * saved.
 */
function knowsPolicy(editor: Editor, { preferenceVersion }: AutoSavePolicy): boolean {
  if (editor.autoSaveObservedVersion === preferenceVersion) return true;
  if (editor.autoSaveSkipLogged !== preferenceVersion) {
    editor.autoSaveSkipLogged = preferenceVersion;
    const versions = `${editor.autoSaveObservedVersion} != policy ${preferenceVersion}`;
    logHost(`autosave skipped for surface ${editor.id}: observed preference version ${versions}`);
  }
  return false;
}

async function saveIfDue(host: SlidesHost, { access, views }: Group, now: number): Promise<void> {
  const { workspace } = host;
  const status = workspace.persistenceStatus(access);
  const state = host.autoSaveStates.get(status.documentId);
  if (!status.dirty || !state) return resetAutoSave(host, status, now);
  if (state.lastSeenRevision !== status.revision) {
    state.lastSeenRevision = status.revision;
    state.lastDirtyAt = now;
  }
  if (state.pausedForConflict) return;
  // If another program has saved the file meanwhile, the person is told now, and not after much more work.
  await workspace.assertUnchangedElsewhere(status.documentId);
  if (!isDue(state, now)) return;

  for (const { editor } of views) await flushEditor(host, editor, "save");
  // The save is attributed to the actor of the latest change.
  const owner = workspace.documentMutationOwner(status.documentId);
  const saver = views.find((view) => owner === undefined || workspace.saveOwnerActorId(view.access) === owner);
  if (!saver) return;
  await saveKeepingEarlier(host, status.documentId, () =>
    workspace.save(saver.access, undefined, { ifUnchanged: true }),
  );
  resetAutoSave(host, workspace.persistenceStatus(access), now);
}

function noteFailure(
  host: SlidesHost,
  documentId: string,
  editors: readonly Editor[],
  error: unknown,
  now: number,
): void {
  logHost(`autosave failed: ${error}`, "WARN");
  const state = host.autoSaveStates.get(documentId);
  const failure = errorCode(error) ?? "";
  if (!state || state.pausedForConflict) return;
  const isConflict = CONFLICTS.has(failure);
  if (isConflict) state.pausedForConflict = true;
  else backOff(state, now);
  // Other failures end by themselves, such as a conflict with an agent's run. If the file can't be written, the person
  // is told once.
  const obstacle = writeObstacle(error) ?? (failure === "PERSISTENCE_FAILED" ? failure : undefined);
  const code = isConflict ? failure : obstacle;
  if (!code || (!isConflict && state.isFailureReported)) return;
  state.isFailureReported = true;
  for (const editor of editors) {
    if (isLive(host, editor)) editor.page.send(SLIDES_CHANNELS.autosaveConflict, { code, message: String(error) });
  }
}
