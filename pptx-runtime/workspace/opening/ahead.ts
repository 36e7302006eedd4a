/** Parsing a file for somebody who will open it in a moment, and is still busy with other things. */
import { type OpenedPptx, openPptx } from "../../file/index.ts";
import type { Workspace } from "../session/workspace.ts";

/** A page that has not asked by then never will. */
const KEPT_MS = 60_000;

export interface ParsedAhead {
  readonly bytes: Uint8Array;
  readonly opened: OpenedPptx;
}

/** Never fails: whatever is wrong with the file is told to whoever opens it. */
export async function prepareOpen({ settings, documents, ahead }: Workspace, path: string): Promise<void> {
  const identity = await settings.source.identify(path).catch(() => undefined);
  if (!identity || documents.has(identity.key) || ahead.has(identity.key)) return;
  const parse = async () => {
    const { bytes } = await settings.source.readVerified(path, identity);
    await settings.renderResources?.ready();
    return { bytes, opened: await openPptx(bytes) };
  };
  const parsing = parse().catch(() => undefined);
  ahead.set(identity.key, parsing);
  const forget = () => ahead.get(identity.key) === parsing && ahead.delete(identity.key);
  setTimeout(forget, KEPT_MS).unref();
}

/** What these very bytes were parsed to. It is given out once, since a document changes what it is made of. */
export async function takeParsed(
  { ahead }: Workspace,
  identityKey: string,
  bytes: Uint8Array,
): Promise<OpenedPptx | undefined> {
  const parsing = ahead.get(identityKey);
  ahead.delete(identityKey);
  const parsed = await parsing;
  return parsed && Buffer.compare(parsed.bytes, bytes) === 0 ? parsed.opened : undefined;
}
