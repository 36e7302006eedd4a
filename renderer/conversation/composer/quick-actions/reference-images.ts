/** Attaches the reference pictures of a poster's template to the message. */
import type { InspirationTemplate } from "../../../../shared/conversation/index.ts";
import { isWebAddress } from "../../../rich-content/index.ts";
import { addAttachments, removeAttachmentsNamed } from "../../attachments/index.ts";
import { fetchWebFile } from "../../web-files/index.ts";

type Referring = Pick<InspirationTemplate, "title" | "referenceImages">;

const EXTENSION_RE = /\.([a-z\d]+)$/i;

async function fetchOwn(address: string): Promise<Blob | undefined> {
  const response = await fetch(address);
  return response.ok ? response.blob() : undefined;
}

async function fetchImage(address: string, name: string): Promise<File | undefined> {
  try {
    const data = isWebAddress(address) ? await fetchWebFile(address) : await fetchOwn(address);
    if (!data) return undefined;
    const extension = EXTENSION_RE.exec(address)?.[1] ?? "jpg";
    const lower = extension.toLowerCase();
    const type = data.type || (lower === "jpg" ? "image/jpeg" : `image/${lower}`);
    return new File([data], `${name}.${extension}`, { type });
  } catch {
    return undefined;
  }
}

/** Loads a template's reference pictures, in their order. Those that can't be loaded are left out. */
export async function fetchReferenceImages({ title, referenceImages = [] }: Referring): Promise<File[]> {
  const files = referenceImages.map((address, index) => fetchImage(address, `${title}-参考图${index + 1}`));
  return (await Promise.all(files)).filter((file) => file !== undefined);
}

interface Reference {
  readonly names: readonly string[];
}

/** The latest choice for each draft. Pictures of an earlier choice that arrive late are dropped. */
const current = new Map<string, Reference>();

/** Attaches the pictures of a template in place of those of the previous one. Returns the attached files. */
export async function referTo(draftId: string, template: Referring): Promise<readonly File[]> {
  const before = current.get(draftId);
  if (before) removeAttachmentsNamed(draftId, before.names);
  const choice: Reference = { names: [] };
  current.set(draftId, choice);
  const files = await fetchReferenceImages(template);
  if (current.get(draftId) !== choice || files.length === 0) return [];
  current.set(draftId, { names: files.map(({ name }) => name) });
  addAttachments(draftId, files);
  return files;
}

/**
 * Forgets the template when the message was sent or is about something else. Pictures that are still loading are then
 * dropped.
 */
export function forgetReferences(draftId: string): void {
  current.delete(draftId);
}
