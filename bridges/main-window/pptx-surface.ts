/** The page's end of the surface contract: nothing that breaks it leaves the page, or reaches it. */
import type { BridgeHost } from "@quorvel/desktop";
import { PPTX_SURFACE_CHANNELS, PPTX_SURFACE_MODE_SWITCH } from "../../shared/desktop/index.ts";
import { isOneOf, runUnobserved } from "../../shared/index.ts";
import type { PptxSurfaceControl, SurfaceControlEvent, SurfaceControlKind } from "../../shared/surfaces/index.ts";

export function createPptxSurfaceControl(
  host: Pick<BridgeHost, "startArguments" | "invoke" | "on">,
): PptxSurfaceControl {
  const mode = resolveSurfaceMode(host.startArguments);
  const handlers = new Set<(event: SurfaceControlEvent) => void>();
  host.on(PPTX_SURFACE_CHANNELS.event, async (event) => {
    const { isControlEvent } = await import("./surface-checks.ts");
    if (isControlEvent(event)) for (const handler of [...handlers]) runUnobserved(() => handler(event));
  });
  return {
    mode,
    async invoke<Kind extends SurfaceControlKind>(request: { readonly kind: Kind }) {
      if (mode === "unavailable") throw new Error("Native PPT surface is unavailable in this window");
      const { isControlRequest, isControlResponseFor } = await import("./surface-checks.ts");
      if (!isControlRequest(request)) throw new Error("Invalid PPT surface control request");
      const reply = await host.invoke(PPTX_SURFACE_CHANNELS.control, request);
      if (!isControlResponseFor<Kind>(request, reply)) throw new Error("Invalid PPT surface control response");
      return reply;
    },
    onEvent(handler) {
      handlers.add(handler);
      return () => void handlers.delete(handler);
    },
  };
}

function resolveSurfaceMode(startArguments: readonly string[]): PptxSurfaceControl["mode"] {
  const given = startArguments.find((argument) => argument.startsWith(PPTX_SURFACE_MODE_SWITCH));
  const mode = given?.slice(PPTX_SURFACE_MODE_SWITCH.length);
  return isOneOf(mode, ["native-view", "native-window"]) ? mode : "unavailable";
}

/** The editors share no storage with the page, so they learn of its theme through the main process. */
export function reportTheme(host: BridgeHost): void {
  const report = () => host.send(PPTX_SURFACE_CHANNELS.theme, document.documentElement.dataset.uiTheme);
  addEventListener("DOMContentLoaded", () => {
    report();
    new MutationObserver(report).observe(document.documentElement, { attributeFilter: ["data-ui-theme"] });
  });
}
