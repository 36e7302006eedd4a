/**
 * Copies and pastes slides and elements. Copies contain everything that they need, so they can be pasted into any
 * presentation.
 */
import { compact } from "../../../shared/index.ts";
import type { SlidesArg } from "../../contract/index.ts";
import { type CopiedElement, fitSlideBundle } from "../../file/index.ts";
import type { OpRecord } from "../../ops/index.ts";
import type { BatchReceipt } from "../../workspace/index.ts";
import { boundView, type Call, type Routes } from "../call.ts";
import { allSlides, indexOf, metricsOf, mutate, slideAt } from "../document.ts";
import { slideOp } from "../edit-ops.ts";
import { invalidField } from "../errors.ts";
import { createdIds, reported } from "../transactions.ts";
import { pxToEmu } from "../view-units.ts";

/** The offset for pasted elements if there are copies in the same place already. */
const PASTE_STEP_PX = 16;

async function pasteCopiedSlide(
  call: Call,
  { afterIndex, mode }: { afterIndex: number; mode?: SlidesArg<"repasteSlide">["mode"] },
  commit: (ops: OpRecord[]) => Promise<BatchReceipt>,
) {
  const { clipboards, historyBatches, accessToken } = call;
  const { viewPageId } = boundView(call);
  if (!clipboards.slide) return null;
  if (!mode) throw invalidField(call.method, "mode", "is invalid");
  const { bundles, png } = clipboards.slide;
  if (mode === "picture" && !png) return null;

  const inBatch = historyBatches.runId(accessToken) !== undefined;
  const { sizeEmu } = metricsOf(call);
  const contents =
    mode === "picture" ? [{ png }] : bundles.map((bundle) => ({ bundle: fitSlideBundle(bundle, sizeEmu) }));
  const ops = contents.map(
    (content, done): OpRecord => ({ op: "pasteSlide", afterIndex: afterIndex + done, mode, ...content }),
  );
  const { transaction, documentId, revisionAfter } = await commit(ops);
  if (!transaction.applied) return null;
  const index = Number(reported(transaction.records?.[0], "index"));
  const pastedAfter = mode === "picture" ? index : index - 1;
  clipboards.lastSlidePaste.set(viewPageId, { documentId, afterIndex: pastedAfter, revisionAfter, inBatch });
  return compact({ slides: allSlides(call), index, sourceId: createdIds(transaction)[0] });
}

async function pasteShifted(
  call: Call,
  items: readonly CopiedElement[],
  shift: Omit<SlidesArg<"duplicateElements">, "sourceIds">,
) {
  const { slideIndex, dxPx, dyPx, fitWidthPx } = shift;
  const { sizeEmu } = metricsOf(call);
  const [dx, dy] = [dxPx, dyPx].map((px) => pxToEmu(px, fitWidthPx, sizeEmu));
  const { transaction } = await mutate(call, [slideOp("pasteElements", slideIndex, { items, dx, dy })]);
  const slide = transaction.applied ? slideAt(call, slideIndex) : null;
  return slide && { slide, sourceIds: createdIds(transaction) };
}

function slideKey(call: Call, slideIndex: number): string {
  return `${metricsOf(call).documentId}/${slideAt(call, slideIndex)?.slideId}`;
}

export const CLIPBOARD_ROUTES = {
  copySlide(call, ...[index, png, isCut]) {
    const { workspace, platform, clipboards, accessToken } = call;
    const indices = [index].flat().map((place) => indexOf(call, place));
    const bundles = indices.flatMap((one) => workspace.copySlideData(accessToken, one, { isCut })?.bundle ?? []);
    if (bundles.length < indices.length) return false;
    clipboards.slide = compact({ bundles, png: png || undefined });
    platform?.markClipboard?.("slide");
    return true;
  },
  hasSlideClipboard: ({ clipboards }) => clipboards.slide !== undefined,
  pasteSlide: (call, paste) => pasteCopiedSlide(call, paste, (ops) => mutate(call, ops)),

  repasteSlide(call, { mode }) {
    const { workspace, clipboards, historyBatches, accessToken } = call;
    const last = clipboards.lastSlidePaste.get(boundView(call).viewPageId);
    const { documentId, revision } = metricsOf(call);
    if (last?.documentId !== documentId || last.revisionAfter !== revision) return null;
    // The batch is a single step, which would be replaced as a whole. While it is still open, the workspace refuses
    // this itself.
    if (last.inBatch && !historyBatches.runId(accessToken)) return null;
    return pasteCopiedSlide(call, { afterIndex: last.afterIndex, mode }, (commands) =>
      workspace.replaceLastMutationBatch(accessToken, { expectedRevision: revision, commands }),
    );
  },

  copyElements(call, { slideIndex, sourceIds }) {
    const items = call.workspace.copyElementsData(call.accessToken, indexOf(call, slideIndex), sourceIds);
    if (items.length === 0) return 0;
    call.clipboards.elements = {
      items,
      origin: { slideKey: slideKey(call, slideIndex), sourceIds },
      counts: new Map(),
    };
    call.platform?.markClipboard?.("elements");
    return items.length;
  },

  async pasteElements(call, place) {
    const copied = call.clipboards.elements;
    if (!copied) return null;
    const key = slideKey(call, place.slideIndex);
    const { origin, counts } = copied;
    // After a cut, the original place is free.
    const hasOriginals = () =>
      key === origin.slideKey &&
      call.workspace.copyElementsData(call.accessToken, indexOf(call, place.slideIndex), origin.sourceIds).length > 0;
    const count = counts.get(key) ?? (hasOriginals() ? 1 : 0);
    const shiftPx = PASTE_STEP_PX * count;
    const pasted = await pasteShifted(call, copied.items, { ...place, dxPx: shiftPx, dyPx: shiftPx });
    if (pasted) counts.set(key, count + 1);
    return pasted;
  },

  duplicateElements(call, { sourceIds, ...shift }) {
    const items = call.workspace.copyElementsData(call.accessToken, indexOf(call, shift.slideIndex), sourceIds);
    return items.length > 0 ? pasteShifted(call, items, shift) : null;
  },
} satisfies Partial<Routes>;
