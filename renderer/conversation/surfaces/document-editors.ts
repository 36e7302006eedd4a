import type { ComponentType, ReactNode } from "react";
import type { SurfaceSnapshot } from "../../../shared/surfaces/index.ts";
import type { SurfaceClient } from "./client.ts";

/** The editors of one kind of document, as the page for documents without a thread needs them. */
export interface DocumentEditors {
  readonly kind: "pptx" | "xlsx";
  readonly client: SurfaceClient;
  readonly icon: ReactNode;
  readonly View: ComponentType<{ readonly surface: SurfaceSnapshot }>;
  /**
   * Whether a thread's file is being opened. Until that is done, its surface looks like one of a document without a
   * thread.
   */
  readonly isOpening: () => boolean;
  readonly onOpenings: (listener: () => void) => () => void;
  readonly threadOf: (surfaceId: string) => string | undefined;
  /** Returns whether the editor is gone. If it stays against the person's wish, they have been told why. */
  readonly close: (surfaceId: string) => Promise<boolean>;
}
