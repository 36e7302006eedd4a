import { type Handlers, refuse } from "../base/index.ts";
import { extensionOf, keepUpload } from "../files/index.ts";
import { threadById } from "../threads/index.ts";
import { attestPresentation, attestWorkbook } from "./attestation.ts";
import { beginCoWriting } from "./co-writing.ts";
import { copyAttachment, restoreCopy } from "./copies.ts";
import { confirmSave } from "./saves.ts";

export const OFFICE_ROUTES = {
  attestPptx: async (backend, { body }) => ({
    attestation: await attestPresentation(backend, threadById(backend, body.threadId), body.filePath),
  }),
  attestXlsx: async (backend, { body }) => ({
    attestation: await attestWorkbook(backend, threadById(backend, body.threadId), body.filePath),
  }),
  confirmPptxSaved: (backend, { body }) => confirmSave(backend, body.receipt),

  coWriteUpload(backend, { body: { idempotencyKey, file } }) {
    if (extensionOf(file.name) !== "pptx") refuse("NOT_A_PRESENTATION");
    return beginCoWriting(backend, idempotencyKey, async () => ({
      kind: "upload",
      path: (await keepUpload(backend, file)).url,
    }));
  },
  coWriteArtifact(backend, { body: { idempotencyKey, sourceThreadId, sourcePath, sourceKind } }) {
    if (sourceKind !== "pptx") refuse("NOT_COPYABLE");
    return beginCoWriting(backend, idempotencyKey, async () => ({
      kind: "artifact",
      threadId: sourceThreadId,
      path: sourcePath,
    }));
  },
  copyAttachment: (backend, { body }) =>
    copyAttachment(backend, body.threadId, body.attachmentUrl, body.idempotencyKey),
  restoreCopy: (backend, { body }) => restoreCopy(backend, body.threadId, body.requestId),
} satisfies Partial<Handlers>;
