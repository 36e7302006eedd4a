/**
 * Handles the dragging of an adjust handle. Previews don't change the document, and the last position is a single edit.
 */
import { type RenderSlide, type SlidesArg, shapeAdjust } from "../../../pptx-runtime/contract/index.ts";
import type { ShownDeck } from "../../../pptx-runtime/workspace/index.ts";
import { compact } from "../../../shared/index.ts";
import { querySlide } from "../events/refresh.ts";
import { assertCurrentDocumentBinding, noteOwnEdit, observeRevision, shownDeck } from "../link/binding.ts";
import { invokeInternalBridge } from "../link/internal-calls.ts";
import type { Binding, Bridge } from "../link/state.ts";
import { enqueueSerializedDocumentMutation } from "./admission.ts";
import { invokePublicApiNow } from "./public-calls.ts";

type Input = SlidesArg<"setShapeAdjust">;

export function setShapeAdjust(bridge: Bridge, input: Input): Promise<RenderSlide | null> {
  const shown = shownDeck(bridge);
  return enqueueSerializedDocumentMutation(bridge, async (binding) => {
    if (!shapeAdjust.safeParse(compact(input)).success || Object.keys(input.adjust).length === 0) {
      throw new TypeError("Shape-adjust gesture is invalid");
    }
    const { slideIndex, sourceId } = input;
    const active = binding.shapeGesture;
    const own = active?.slideIndex === slideIndex && active.sourceId === sourceId ? active : undefined;
    if (!input.preview) {
      return own
        ? commit(bridge, binding, own.gestureId, input, shown)
        : invokePublicApiNow(bridge, binding, "setShapeAdjust", [input], undefined, shown);
    }
    if (active && !own) {
      delete binding.shapeGesture;
      await invokeInternalBridge(bridge, "discardGesture", { gestureId: active.gestureId });
    }
    const gestureId = own?.gestureId ?? `gesture:${crypto.randomUUID().replaceAll("-", "")}`;
    binding.shapeGesture = { gestureId, slideIndex, sourceId };
    return invokePublicApiNow(bridge, binding, "setShapeAdjust", [input], { gestureId }, shown);
  });
}

async function commit(bridge: Bridge, binding: Binding, gestureId: string, input: Input, shown?: ShownDeck) {
  delete binding.shapeGesture;
  const { slideIndex, sourceId, adjust, groupId } = input;
  const receipt = await invokeInternalBridge(bridge, "commitGesture", {
    gestureId,
    expectedRevision: binding.revision,
    shown,
    commands: [{ op: "setShapeAdjust", target: { slide: slideIndex, el: sourceId }, adjust, group: groupId }],
  });
  assertCurrentDocumentBinding(bridge, binding);
  observeRevision(binding, receipt);
  noteOwnEdit(binding, receipt.revision);
  // `getRenderSlides` can't be used, since its flush would wait for this mutation.
  return (await querySlide(bridge, shown?.slideIds[slideIndex] ?? slideIndex)).slide;
}
