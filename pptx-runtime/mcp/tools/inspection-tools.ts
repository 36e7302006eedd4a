/** Lists what the deck and this server support, and checks whether a finished deck has the agreed content. */
import { fail, okJson } from "../framework/results.ts";
import { defineTool, revisionSchema } from "../framework/tool.ts";
import { canvasOf, MAX_BATCH_OPS } from "../ops/deck-units.ts";
import { OFFERED_OPS } from "../ops/vocabulary.ts";
import { checkNativeContract, nativeContractFields } from "./native-contract.ts";

export const getNativeCapabilitiesTool = defineTool({
  name: "get_native_capabilities",
  kind: "read",
  description:
    'Read the authoring contract of the bound deck before you plan one: canvas size, op names, features and batch limits. A feature marked false is unavailable; do not infer it from anything else. Lay out against the returned canvas, and give unit "canvas_px" on writes.',
  args: {},
  run(_, call) {
    const { documentId, revision, slides } = call.readSnapshot();
    return okJson({
      protocolVersion: 1,
      documentId,
      revision,
      canvas: { width: slides[0]?.widthPx, height: slides[0]?.heightPx },
      operations: [...OFFERED_OPS.keys()],
      features: {
        atomicPages: true,
        assetReferences: true,
        transactionReferences: true,
        freeform: true,
        templateCatalog: false,
        templateAuthoring: true,
        templateStructure: true,
        media: true,
        formulas: false,
        videoExport: false,
        snapshot: call.session.snapshotSlide !== undefined,
      },
      limits: { applyOps: MAX_BATCH_OPS, composeOps: MAX_BATCH_OPS - 1 },
    });
  },
});

export const checkNativeContractTool = defineTool({
  name: "check_native_contract",
  kind: "read",
  description:
    "Check one exact revision against an approved plan: the page roster, role objects with their type, literal text and typography, excluded object kinds, and required notes. expectedDocumentId is required. It complements check_layout and judges neither composition nor fidelity. A report holds only for its revision; it cannot authorize saving a newer one.",
  args: { ...nativeContractFields, expectedRevision: revisionSchema.optional() },
  run({ expectedDocumentId, expectedRevision, ...contract }, call) {
    const snapshot = call.readSnapshot();
    const { documentId, revision, stateId } = snapshot;
    if (expectedDocumentId !== documentId || (expectedRevision ?? revision) !== revision) {
      return fail(
        "The approved check version is stale or belongs to another document; read current state before checking.",
      );
    }
    if (snapshot.slides.length === 0) return fail("The deck has no pages to check.");
    const report = checkNativeContract(contract, call.readAllStates(snapshot), canvasOf(snapshot).factor);
    return okJson({ ...report, documentId, revision, stateId });
  },
});

export const readTemplateStructureTool = defineTool({
  name: "read_template_structure",
  kind: "read",
  description:
    "Read this deck's real master and layout paths, each layout's placeholders, and the page size (lengths here are EMU). Use the paths with the ops setSlideLayout and addSlideWithLayout. This is the document's own structure, not a template library.",
  args: {},
  run(_, call) {
    const { documentId, revision } = call.readSnapshot();
    return okJson({ ...call.adapter.readTemplateStructure(call.capability), documentId, revision });
  },
});
