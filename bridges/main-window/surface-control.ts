/** The page's side of the contract for editors. Messages that violate it are neither sent nor delivered. */
import type { BridgeHost } from "@quorvel/desktop";
import {
  PPTX_SURFACE_CHANNELS,
  PPTX_SURFACE_MODE_SWITCH,
  XLSX_SURFACE_CHANNELS,
  XLSX_SURFACE_MODE_SWITCH,
} from "../../shared/desktop/index.ts";
import { isOneOf, runUnobserved } from "../../shared/index.ts";
import {
  isControlEvent,
  isControlRequest,
  isControlResponseFor,
  type PptxSurfaceControl,
  type SurfaceControl,
  type SurfaceControlEvent,
  type SurfaceControlKind,
  type XlsxSurfaceControl,
} from "../../shared/surfaces/index.ts";

type Host = Pick<BridgeHost, "startArguments" | "invoke" | "on">;

export function createPptxSurfaceControl(host: Host): PptxSurfaceControl {
  const mode = resolveMode(host, PPTX_SURFACE_MODE_SWITCH, ["native-view", "native-window"] as const);
  return createControl(host, mode, "PPT", PPTX_SURFACE_CHANNELS);
}

export function createXlsxSurfaceControl(host: Host): XlsxSurfaceControl {
  const mode = resolveMode(host, XLSX_SURFACE_MODE_SWITCH, ["embedded"] as const);
  return createControl(host, mode, "XLSX", XLSX_SURFACE_CHANNELS);
}

function createControl<Mode extends string>(
  host: Host,
  mode: Mode,
  noun: string,
  channels: { readonly control: string; readonly event: string },
): SurfaceControl<Mode> {
  const handlers = new Set<(event: SurfaceControlEvent) => void>();
  host.on(channels.event, (event) => {
    if (isControlEvent(event)) for (const handler of [...handlers]) runUnobserved(() => handler(event));
  });
  return {
    mode,
    async invoke<Kind extends SurfaceControlKind>(request: { readonly kind: Kind }) {
      if (mode === "unavailable") throw new Error(`Native ${noun} surface is unavailable in this window`);
      if (!isControlRequest(request)) throw new Error(`Invalid ${noun} surface control request`);
      const reply = await host.invoke(channels.control, request);
      if (!isControlResponseFor<Kind>(request, reply)) throw new Error(`Invalid ${noun} surface control response`);
      return reply;
    },
    onEvent(handler) {
      handlers.add(handler);
      return () => void handlers.delete(handler);
    },
  };
}

function resolveMode<const Mode extends string>({ startArguments }: Host, name: string, modes: readonly Mode[]) {
  const given = startArguments.find((argument) => argument.startsWith(name))?.slice(name.length);
  return isOneOf(given, modes) ? given : "unavailable";
}

/** The editors share no storage with the page, so they learn of its theme through the main process. */
export function reportTheme(host: BridgeHost): void {
  const report = () => host.send(PPTX_SURFACE_CHANNELS.theme, document.documentElement.dataset.uiTheme);
  addEventListener("DOMContentLoaded", () => {
    report();
    new MutationObserver(report).observe(document.documentElement, { attributeFilter: ["data-ui-theme"] });
  });
}
