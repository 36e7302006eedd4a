import type { ComponentType, ReactNode } from "react";
import type { SurfaceSnapshot } from "../../../shared/surfaces/index.ts";
import type { SurfaceClient } from "./client.ts";

/** The editors of one kind of document, for a page that shows those which belong to no thread. */
export interface DocumentEditors {
  readonly kind: "pptx" | "xlsx";
  readonly client: SurfaceClient;
  readonly icon: ReactNode;
  readonly View: ComponentType<{ readonly surface: SurfaceSnapshot }>;
  /** A thread's file is being opened. Its surface can't be told from one of the person's own until then. */
  readonly isOpening: () => boolean;
  readonly onOpenings: (listener: () => void) => () => void;
  readonly threadOf: (surfaceId: string) => string | undefined;
  /** Answers whether it is gone, and has said why if it stays against the person's wish. */
  readonly close: (surfaceId: string) => Promise<boolean>;
}
