import { type Handlers, refuse } from "../base/index.ts";
import { extensionOf, keepUpload } from "../files/index.ts";
import { threadById } from "../threads/index.ts";
import { attestPresentation, attestWorkbook } from "./attestation.ts";
import { beginCoWriting } from "./co-writing.ts";
import { copyAttachment, reachSource, restoreCopy } from "./copies.ts";
import { confirmSave } from "./saves.ts";
import { deckOfPages } from "./slides/paged-deck.ts";
import { addTemplate, allTemplates, coverOfTemplate, deleteTemplate } from "./slides/template-shelf.ts";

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
  coWriteArtifact(backend, { body: { idempotencyKey, sourceThreadId, sourcePath, sourceKind, pages } }) {
    return beginCoWriting(backend, idempotencyKey, async () => {
      const source = { kind: "artifact", threadId: sourceThreadId, path: sourcePath } as const;
      if (sourceKind === "pptx") return source;
      await reachSource(backend, source);
      const deck = await deckOfPages(pages ?? refuse("NOT_COPYABLE"));
      // The generated deck doesn't exist anywhere else, so it is kept in case the copy is lost.
      return { kind: "upload", path: (await keepUpload(backend, deck)).url };
    });
  },
  copyAttachment: (backend, { body }) =>
    copyAttachment(backend, body.threadId, body.attachmentUrl, body.idempotencyKey),
  restoreCopy: (backend, { body }) => restoreCopy(backend, body.threadId, body.requestId),

  slideTemplates: async (backend) => ({ templates: await allTemplates(backend) }),
  addSlideTemplate: (backend, { body }) => addTemplate(backend, body.file),
  async deleteSlideTemplate(backend, { params }) {
    await deleteTemplate(backend, params.id);
    return { ok: true };
  },
  slideTemplateCover: async (backend, { params }) => JSON.parse(await coverOfTemplate(backend, params.id)),
} satisfies Partial<Handlers>;
