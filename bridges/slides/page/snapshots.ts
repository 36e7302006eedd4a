/** The main process has a slide painted by the page, for an agent to look at. */
import { z } from "zod";
import { type RenderSlide, SLIDES_CHANNELS, type SnapshotSlideHandler } from "../../../pptx-runtime/contract/index.ts";
import { errorMessage } from "../../../shared/index.ts";
import { HandlerSlot } from "../link/listeners.ts";
import type { Bridge } from "../link/state.ts";

const FAILED = "snapshot failed";
const snapshotRequest = z.object({ requestId: z.string().min(1), slide: z.custom<RenderSlide>() });
const snapshot = z.object({ pngBase64: z.string(), width: z.number(), height: z.number() });

/** Answers the function by which the page registers its handler. */
export function serveSnapshots({ line }: Bridge) {
  const handler = new HandlerSlot<SnapshotSlideHandler>("Snapshot slide");

  async function paint(slide: RenderSlide): Promise<object> {
    if (!handler.current) return { error: "editor window is not open" };
    try {
      return snapshot.safeParse(await handler.current(slide)).data ?? { error: FAILED };
    } catch (error) {
      return { error: errorMessage(error) || FAILED };
    }
  }

  line.on(SLIDES_CHANNELS.snapshotRequest, async (message) => {
    const request = snapshotRequest.safeParse(message).data;
    if (!request) return;
    line.host.send(SLIDES_CHANNELS.snapshotResult, { requestId: request.requestId, ...(await paint(request.slide)) });
  });
  return handler.set;
}
