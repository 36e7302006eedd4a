/** The attachments of each draft. Files are uploaded at once, and uploaded ones are still there after a reload. */
import { z } from "zod";
import { create } from "zustand";
import {
  ATTACHMENTS_MAX_COUNT,
  type AttachmentBlock,
  AttachmentBlockSchema,
} from "../../../shared/conversation/index.ts";
import { errorMessage, fileNameOf, isSameJson, mapValues } from "../../../shared/index.ts";
import { uploadFile } from "../backend-access/index.ts";
import { storedState } from "../base/index.ts";
import { onSocketEvent } from "../socket/index.ts";
import { isLocalReference } from "./local-references.ts";
import { mergeAttachments } from "./merging.ts";
import { viewOfPicture } from "./picture-view.ts";
import { isRetiredLink } from "./retired-links.ts";
import { screenFiles } from "./screening.ts";
import { t } from "./texts.ts";

export type DraftAttachment = { readonly id: string; readonly name: string } & (
  | { readonly status: "uploading"; readonly share: number; readonly upload: AbortController }
  | { readonly status: "failed"; readonly file: File; readonly reason: string }
  | { readonly status: "uploaded"; readonly record: AttachmentBlock }
);

interface Draft {
  readonly items: readonly DraftAttachment[];
  /** Says why a file wasn't accepted or can't be sent. */
  readonly error?: { readonly key: string; readonly message: string };
}

const EMPTY: Draft = { items: [] };

const stored = storedState("quorvel:draft-attachments", z.record(z.string(), z.array(AttachmentBlockSchema)), {});

const useDrafts = create<Readonly<Record<string, Draft>>>(() =>
  mapValues(stored.getState(), (records) => ({ items: records.map(uploaded) })),
);

const draftOf = (draftId: string) => useDrafts.getState()[draftId] ?? EMPTY;

export function useAttachmentDraft(draftId: string): Draft {
  return useDrafts((drafts) => drafts[draftId] ?? EMPTY);
}

export function useHasAttachments(draftId: string): boolean {
  return useDrafts((drafts) => Boolean(drafts[draftId]?.items.length));
}

/** Whether any draft has an attachment that isn't uploaded yet. It would be lost in a reload. */
export function hasUnfinishedAttachments(): boolean {
  return Object.values(useDrafts.getState()).some(({ items }) => items.some(({ status }) => status !== "uploaded"));
}

function uploaded(record: AttachmentBlock): DraftAttachment {
  return { id: crypto.randomUUID(), name: record.fileName ?? fileNameOf(record.url), status: "uploaded", record };
}

function recordsOf(items: readonly DraftAttachment[]): AttachmentBlock[] {
  return items.flatMap((item) => (item.status === "uploaded" ? item.record : []));
}

export function useUploadedAttachments(draftId: string): AttachmentBlock[] {
  return recordsOf(useAttachmentDraft(draftId).items);
}

/** Sets the attachments of a draft, and cancels the uploads of those that were removed. */
function setItems(draftId: string, items: readonly DraftAttachment[]): void {
  const draft = draftOf(draftId);
  useDrafts.setState({ [draftId]: { ...draft, items } });
  for (const before of draft.items) {
    if (before.status === "uploading" && !items.some(({ id }) => id === before.id)) before.upload.abort();
  }
  const { [draftId]: kept = [], ...others } = stored.getState();
  const records = recordsOf(items);
  if (isSameJson(records, kept)) return;
  stored.setState(records.length > 0 ? { ...others, [draftId]: records } : others, true);
}

function replaceItem(draftId: string, id: string, next: DraftAttachment | undefined): void {
  setItems(
    draftId,
    draftOf(draftId).items.flatMap((item) => (item.id === id ? (next ?? []) : item)),
  );
}

function startUpload(draftId: string, file: File, screened?: Promise<void>): DraftAttachment {
  const named = { id: crypto.randomUUID(), name: file.name };
  const uploading = { ...named, status: "uploading", share: 0, upload: new AbortController() } as const;
  const become = (next: DraftAttachment) => replaceItem(draftId, named.id, next);
  const upload = async () => {
    await screened;
    uploading.upload.signal.throwIfAborted();
    const view = await viewOfPicture(file);
    return uploadFile(
      { file, ...(view && { view }) },
      (share) => become({ ...uploading, share }),
      uploading.upload.signal,
    );
  };
  upload().then(
    (record) => become({ ...named, status: "uploaded", record }),
    (error) => become({ ...named, status: "failed", file, reason: errorMessage(error) }),
  );
  return uploading;
}

export function showAttachmentError(draftId: string, message: string | undefined): void {
  const error = message ? { key: crypto.randomUUID(), message } : undefined;
  useDrafts.setState({ [draftId]: { ...draftOf(draftId), error } });
}

/** Adds files to a draft. Returns the number of files for which there was no room. */
export function addAttachments(draftId: string, incoming: readonly File[]): number {
  const { files, dropped } = mergeAttachments(draftOf(draftId).items, incoming);
  const screened = removeRefused(
    draftId,
    files.filter((one) => one instanceof File),
  );
  setItems(
    draftId,
    files.map((one) => (one instanceof File ? startUpload(draftId, one, screened) : one)),
  );
  return dropped;
}

/** Removes files that must not leave this computer. Their upload waits for this check. */
async function removeRefused(draftId: string, files: readonly File[]): Promise<void> {
  for (const { names, message } of await screenFiles(files)) {
    removeAttachmentsNamed(draftId, names);
    const earlier = draftOf(draftId).error?.message;
    showAttachmentError(draftId, earlier ? `${earlier}\n${message}` : message);
  }
}

export function removeAttachment(draftId: string, id: string): void {
  showAttachmentError(draftId, undefined);
  replaceItem(draftId, id, undefined);
}

export function removeAttachmentsNamed(draftId: string, names: readonly string[]): void {
  setItems(
    draftId,
    draftOf(draftId).items.filter(({ name }) => !names.includes(name)),
  );
}

export function uploadAgain(draftId: string, id: string, file: File): void {
  showAttachmentError(draftId, undefined);
  replaceItem(draftId, id, startUpload(draftId, file));
}

/**
 * Takes the attachments out of the draft to send them. If one isn't uploaded yet, all stay, the person is told why, and
 * the result is undefined.
 */
export function takeAttachments(draftId: string): AttachmentBlock[] | undefined {
  const { items } = draftOf(draftId);
  const records = recordsOf(items);
  if (records.length < items.length) {
    const hasFailed = items.some(({ status }) => status === "failed");
    showAttachmentError(draftId, hasFailed ? t.notUploaded() : t.stillUploading());
    return undefined;
  }
  showAttachmentError(draftId, undefined);
  setItems(draftId, []);
  return records;
}

/** Adds the attachments of a message that couldn't be sent, or that is being edited, to the draft. */
export function restoreAttachments(draftId: string, records: readonly AttachmentBlock[] = []): void {
  const { items } = draftOf(draftId);
  const held = new Set(recordsOf(items).map(({ url }) => url));
  // Some attachments can't be sent again: files that were only mentioned, and files that no longer exist.
  const kept = records.filter(({ url }) => !isRetiredLink(url) && !isLocalReference(url));
  const all = [...items, ...kept.filter(({ url }) => !held.has(url)).map(uploaded)];
  setItems(draftId, all.slice(0, ATTACHMENTS_MAX_COUNT));
  const [lost, n] = [records.length - kept.length, all.length - ATTACHMENTS_MAX_COUNT];
  const reasons = [lost > 0 && t.notRestored({ n: lost }), n > 0 && t.tooMany({ limit: ATTACHMENTS_MAX_COUNT, n })];
  const told = reasons.filter(Boolean).join("\n");
  if (told) showAttachmentError(draftId, told);
}

export function followAttachmentDrafts(): () => void {
  return onSocketEvent("thread_purged", ({ threadId }) => setItems(threadId, []));
}
