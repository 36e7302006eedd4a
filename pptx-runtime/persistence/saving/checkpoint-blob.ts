import { sha256InTurns } from "../../../ooxml/index.ts";
import { savePptxInChunks } from "../../file/index.ts";
import { type DocumentState, persistedState } from "../document-state.ts";
import { PersistenceCoordinatorError } from "../errors.ts";
import { type PersistedBlob, sizeOf } from "../recovery/store/blobs.ts";

const PPTX_MEDIA_TYPE = "application/vnd.openxmlformats-officedocument.presentationml.presentation";

export interface SerializedState {
  /** The state in `blob`, without pending edits. */
  readonly persisted: DocumentState;
  /** A complete presentation file. */
  readonly blob: PersistedBlob;
}

/** Writes a state as a presentation file, without changing the state. */
export async function serializePptx(state: DocumentState): Promise<SerializedState> {
  try {
    const persisted = persistedState(state);
    const chunks = await savePptxInChunks(persisted.opened);
    const hash = await sha256InTurns(chunks);
    return { persisted, blob: { hash, chunks, role: "checkpoint", mediaType: PPTX_MEDIA_TYPE } };
  } catch (cause) {
    throw new PersistenceCoordinatorError("SERIALIZATION_FAILED", "无法生成可保存的 PPTX 文件", { cause });
  }
}

/** A journal record's reference to the blob. */
export function referenceTo({ role, mediaType, ...blob }: PersistedBlob) {
  return { hash: blob.hash, size: sizeOf(blob), role, mediaType };
}
