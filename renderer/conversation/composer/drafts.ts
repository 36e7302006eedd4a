/** What was typed and not sent, for each thread. Without the browser's database it lasts as long as the page. */
import { type DBSchema, type IDBPDatabase, openDB } from "idb";
import type { Node } from "prosemirror-model";
import { runUnobserved, withDeadline } from "../../../shared/index.ts";
import { onSocketEvent } from "../socket/index.ts";
import { schema } from "./editor/document.ts";

const MAX_AGE_MS = 30 * 24 * 3_600_000;
const BACKUP_MS = 5000;

interface DraftDb extends DBSchema {
  drafts: { key: string; value: { threadId: string; updatedAt: number; doc: unknown } };
}

const known = new Map<string, Node>();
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

/** At once, where this page has had it before. */
export function knownDraft(threadId: string): Node | undefined {
  return known.get(threadId);
}

/** That of an earlier visit, where this page has had none. By the time it is read, more may have been typed. */
export async function storedDraft(threadId: string): Promise<Node | undefined> {
  if (known.has(threadId)) return undefined;
  try {
    const record = await (await openComposerDraftDb()).get("drafts", threadId);
    return record && schema.nodeFromJSON(record.doc);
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
  known.set(threadId, doc);
  runUnobserved(() => store(threadId, doc));
}

/** Fails unless every draft of this page is known to be stored. */
export async function saveDraftsForReload(): Promise<void> {
  await withDeadline(Promise.all([...known].map(([threadId, doc]) => store(threadId, doc))), BACKUP_MS, () => {
    throw new Error("Draft backup timed out");
  });
}

/** A thread that is deleted for good takes its draft with it. */
export function followDrafts(): () => void {
  return onSocketEvent("thread_purged", ({ threadId }) => keepDraft(threadId, schema.node("doc")));
}
