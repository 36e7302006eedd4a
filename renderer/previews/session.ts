import { createContext, useContext } from "react";
import type { PreviewFile } from "./source.ts";

/** The content of a tab, and its functions for navigation. */
export interface PreviewSession {
  readonly file: PreviewFile;
  /** Changes whenever a file of the project may have changed. */
  readonly projectRevision: string;
  readonly refreshes: number;
  readonly refresh: () => void;
  /** There is a newer version, which the person sees after a refresh. */
  readonly isOutdated: boolean;
  /** Reports whether the page contains input that would be lost if it was loaded again. */
  readonly noteHalfFilled: (isHalfFilled: boolean) => void;
  /** Opens a linked file in the same tab. */
  readonly navigateTo: (path: string) => void;
  readonly goBack: (() => void) | undefined;
  readonly goForward: (() => void) | undefined;
  /** Whether the toolbar is hidden. */
  readonly isBare: boolean;
}

export const PreviewSessionProvider = createContext<PreviewSession | undefined>(undefined);

export function usePreviewSession(): PreviewSession {
  const session = useContext(PreviewSessionProvider);
  if (!session) throw new Error("Only a FilePreview shows previews");
  return session;
}
