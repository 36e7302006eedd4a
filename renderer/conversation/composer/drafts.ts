/**
 * Stores unsent drafts, one for each thread. Where the browser's database isn't available, they last as long as the
 * page.
 */
import { type DBSchema, type IDBPDatabase, openDB } from "idb";
import type { Node } from "prosemirror-model";
import type { AttachmentBlock } from "../../../shared/conversation/index.ts";
import { runUnobserved, withDeadline } from "../../../shared/index.ts";
import { restoreAttachments } from "../attachments/index.ts";
import { setPendingChatInsert } from "../chat/index.ts";
import { onSocketEvent } from "../socket/index.ts";
import { composerTextOf, contentOf, schema } from "./editor/document.ts";

const MAX_AGE_MS = 30 * 24 * 3_600_000;
const BACKUP_MS = 5000;

interface DraftDb extends DBSchema {
  drafts: { key: string; value: { threadId: string; updatedAt: number; doc: unknown } };
}

const drafts = new Map<string, Node>();
let opening: Promise<IDBPDatabase<DraftDb>> | undefined;

function openComposerDraftDb(): Promise<IDBPDatabase<DraftDb>> {
  opening ??= (async () => {
    const db = await openDB<DraftDb>("quorvel-composer", 1, {
      upgrade: (created) => created.createObjectStore("drafts", { keyPath: "threadId" }),
    });
    for (const { threadId, updatedAt } of await db.getAll("drafts")) {
      if (updatedAt < Date.now() - MAX_AGE_MS) await db.delete("drafts", threadId);
    }
    return db;
  })();
  return opening;
}

/** The draft that this page had for a thread. Unlike `storedDraft`, it is there at once. */
export function knownDraft(threadId: string): Node | undefined {
  return drafts.get(threadId);
}

/** The key for a thread's own draft while the person rewords an earlier question. */
const asideOf = (threadId: string) => `${threadId}/aside`;
const setAsideAttachments = new Map<string, readonly AttachmentBlock[]>();

/**
 * Reads the draft of an earlier visit, including one that was put aside then. The person may have begun to type before
 * it is there. Returns undefined if this page has a draft already.
 */
export async function storedDraft(threadId: string): Promise<Node | undefined> {
  if (drafts.has(threadId)) return undefined;
  try {
    const db = await openComposerDraftDb();
    const records = await Promise.all([asideOf(threadId), threadId].map((key) => db.get("drafts", key)));
    const [first, second] = records.flatMap((record) => (record ? [schema.nodeFromJSON(record.doc)] : []));
    await db.delete("drafts", asideOf(threadId));
    return first && second
      ? schema.node("doc", null, first.content.append(contentOf("\n")).append(second.content))
      : first;
  } catch {
    return undefined;
  }
}

async function store(threadId: string, doc: Node): Promise<void> {
  const db = await openComposerDraftDb();
  if (doc.childCount === 0) await db.delete("drafts", threadId);
  else await db.put("drafts", { threadId, updatedAt: Date.now(), doc: doc.toJSON() });
}

export function keepDraft(threadId: string, doc: Node): void {
  drafts.set(threadId, doc);
  runUnobserved(() => store(threadId, doc));
}

/** Gives a thread the draft of another one. */
export function moveDraft(from: string, to: string): void {
  const doc = drafts.get(from);
  if (!doc || doc.childCount === 0) return;
  keepDraft(to, doc);
  keepDraft(from, schema.node("doc"));
}

/** Clears the way for another text in the composer. `restoreDraft` restores the draft. */
export function stashDraft(threadId: string, attachments: readonly AttachmentBlock[]): void {
  const doc = drafts.get(threadId);
  if (doc && doc.childCount > 0) keepDraft(asideOf(threadId), doc);
  setAsideAttachments.set(threadId, attachments);
}

export function restoreDraft(threadId: string): void {
  const doc = drafts.get(asideOf(threadId));
  if (doc && doc.childCount > 0) {
    setPendingChatInsert({ threadId, text: composerTextOf(doc.content), isReturned: true });
    keepDraft(asideOf(threadId), schema.node("doc"));
  }
  restoreAttachments(threadId, setAsideAttachments.get(threadId));
  setAsideAttachments.delete(threadId);
}

/** Stores all drafts before the page is loaded again. Throws when that fails or takes too long. */
export async function saveDraftsForReload(): Promise<void> {
  await withDeadline(Promise.all([...drafts].map(([threadId, doc]) => store(threadId, doc))), BACKUP_MS, () => {
    throw new Error("Draft backup timed out");
  });
}

/** Deletes the drafts of threads that were deleted for good. */
export function followDrafts(): () => void {
  return onSocketEvent("thread_purged", ({ threadId }) => {
    for (const key of [threadId, asideOf(threadId)]) keepDraft(key, schema.node("doc"));
  });
}
