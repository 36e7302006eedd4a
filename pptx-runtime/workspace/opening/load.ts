/** Reads a file that this process has locked into a new document session, which isn't in the workspace's tables yet. */
import { randomUUID } from "node:crypto";
import type { DocumentIdentity, OwnershipLease } from "../../../machine/index.ts";
import { openPptx } from "../../file/index.ts";
import { type DocumentState, newStateId } from "../../persistence/index.ts";
import { AiSnapshots } from "../editing/ai-snapshots.ts";
import { PageVersions } from "../editing/page-versions.ts";
import { SlidesWorkspaceError } from "../errors.ts";
import { EventBroker } from "../events/broker.ts";
import { RenderCache } from "../rendering/render-cache.ts";
import { versionOf } from "../session/document-state.ts";
import { newId } from "../session/operations.ts";
import type { DocumentSession } from "../session/records.ts";
import type { Workspace } from "../session/workspace.ts";
import { takeParsed } from "./ahead.ts";

export async function loadDocument(
  workspace: Workspace,
  expected: DocumentIdentity,
  ownershipLease: OwnershipLease,
): Promise<DocumentSession> {
  const { settings } = workspace;
  const { identity, bytes, diskStamp } = await settings.source.readVerified(expected.requestedPath, expected);
  if (identity.key !== expected.key) {
    throw new SlidesWorkspaceError("DOCUMENT_OPEN_FAILED", "The document identity changed while it was being opened");
  }
  await settings.renderResources?.ready();
  const opened = (await takeParsed(workspace, identity.key, bytes)) ?? (await openPptx(bytes));
  const state: DocumentState = { opened, parsedParts: new Map(), dirty: false };
  const documentId = newId("doc");
  return {
    documentId,
    recoveryId: `recovery-${randomUUID()}`,
    identity,
    path: identity.canonicalPath,
    canonicalPathKey: identity.key,
    diskStamp,
    ownershipLease,
    state,
    savedState: state,
    savedVersions: new WeakSet([versionOf(state)]),
    revision: 0,
    stateId: newStateId(0),
    journalSequence: 0,
    admission: "accepting",
    persistenceHealth: "healthy",
    undoStack: [],
    redoStack: [],
    actors: new Map(),
    views: new Map(),
    events: new EventBroker({ documentId }),
    renderCache: new RenderCache(settings),
    pageVersions: new PageVersions(state),
    aiSnapshots: new AiSnapshots(settings),
    agentsPages: new Map(),
    aiEditing: false,
  };
}
