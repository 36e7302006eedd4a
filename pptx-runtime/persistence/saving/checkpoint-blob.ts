import { savePptx } from "../../file/index.ts";
import { sha256 } from "../../host-services/index.ts";
import { type DocumentState, persistedState } from "../document-state.ts";
import { PersistenceCoordinatorError } from "../errors.ts";
import type { PersistedBlob } from "../recovery/store/blobs.ts";

const PPTX_MEDIA_TYPE = "application/vnd.openxmlformats-officedocument.presentationml.presentation";

export interface SerializedState {
  /** The state that `blob` holds, with nothing pending. */
  readonly persisted: DocumentState;
  /** A complete presentation file. */
  readonly blob: PersistedBlob;
}

/** Leaves `state` as it is. */
export async function serializePptx(state: DocumentState): Promise<SerializedState> {
  try {
    const persisted = persistedState(state);
    const bytes = await savePptx(persisted.opened);
    return { persisted, blob: { hash: sha256(bytes), bytes, role: "checkpoint", mediaType: PPTX_MEDIA_TYPE } };
  } catch (cause) {
    throw new PersistenceCoordinatorError("SERIALIZATION_FAILED", "无法生成可保存的 PPTX 文件", { cause });
  }
}

/** How a journal record names the blob. */
export function referenceTo({ hash, bytes, role, mediaType }: PersistedBlob) {
  return { hash, size: bytes.length, role, mediaType };
}
