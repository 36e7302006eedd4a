import {
  NATIVE_SLIDES_API_EVENT_CHANNEL,
  NATIVE_SLIDES_EVENT_CHANNEL,
  SLIDES_CHANNELS,
  type SlidesPageGlobals,
} from "../../pptx-runtime/contract/index.ts";
import { apiEventListener } from "./events/api-events.ts";
import { internalEventListener } from "./events/internal-events.ts";
import { learnHistory, workspaceEventListener } from "./events/workspace-events.ts";
import { runtimeBootstrapListener } from "./link/bootstrap.ts";
import { notifyHost } from "./link/internal-calls.ts";
import type { Host } from "./link/line.ts";
import { createBridge } from "./link/state.ts";
import { createAttachments } from "./page/attachments.ts";
import { createProjects } from "./page/projects.ts";
import { createRuntime } from "./page/runtime.ts";
import { createSlidesApi } from "./page/slides-api.ts";

/** Starts listening. Nothing is sent until the page asks for something. */
export function connect(host: Host): { globals: SlidesPageGlobals; recordTrustedInput(): void } {
  const bridge = createBridge(host);
  const { line } = bridge;
  line.on(SLIDES_CHANNELS.bootstrap, (message) => {
    runtimeBootstrapListener(bridge, message);
    learnHistory(bridge);
  });
  line.on(SLIDES_CHANNELS.internalEvent, (message) => internalEventListener(bridge, message));
  line.on(NATIVE_SLIDES_EVENT_CHANNEL, (message) => workspaceEventListener(bridge, message));
  line.on(NATIVE_SLIDES_API_EVENT_CHANNEL, (message) => apiEventListener(bridge, message));

  return {
    globals: {
      slidesApi: createSlidesApi(bridge),
      slidesRuntime: createRuntime(bridge),
      slidesAttachments: createAttachments(bridge),
      slidesProjects: createProjects(bridge),
    },
    recordTrustedInput() {
      if (bridge.bootstrap?.role !== "audience") notifyHost(bridge, "recordTrustedInput", {});
    },
  };
}
