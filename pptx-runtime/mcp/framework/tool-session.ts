/** The state that the tools of one MCP session share. */

import type { PinnedNetwork } from "../../../machine/index.ts";
import type { WorkspaceRenderSlide } from "../../workspace/index.ts";
import type { LiveMcpSessionAdapter } from "../adapter/live-session-adapter.ts";
import type { SessionAssets } from "../files/session-assets.ts";
import type { Invocation } from "../leases/invocation.ts";
import type { FoundPages } from "./found-pages.ts";
import type { ToolResult } from "./results.ts";

/** The session's access to its document. */
export interface ToolAccess {
  /** Returns the capability. It can be another one for each call, and throws if there is none. */
  capability(): string;
  /** The lease's data. Only set in the session of a lease. */
  readonly invocation?: Invocation;
}

interface SlideImage {
  readonly width: number;
  readonly height: number;
  readonly pngBase64: string;
}

export interface ToolServices {
  /** Renders a page in the document's editor. */
  readonly snapshotSlide?: (page: {
    documentId: string;
    slideIndex: number;
    slide: WorkspaceRenderSlide;
  }) => Promise<SlideImage>;
  /** The network for images from the web. If it is absent, the system's is used. */
  readonly network?: PinnedNetwork;
}

export interface ToolSession extends ToolAccess, ToolServices {
  readonly adapter: LiveMcpSessionAdapter;
  readonly assets: SessionAssets;
  readonly foundPages: FoundPages;
  /** The results of writes with a request id, oldest first. */
  readonly replays: Map<string, Replay>;
}

interface Replay {
  readonly tool: string;
  readonly args: unknown;
  readonly result: Promise<ToolResult>;
}
