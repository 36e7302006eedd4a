/** What the program gives the engine, once, before the first view is made. */
import type { DesktopApp, DesktopPage, DesktopWindow } from "@quorvel/desktop";
import type {
  AddedWorkbookAttachments,
  WorkbookAttachmentImage,
  WorkbookAttachmentText,
} from "../../../shared/workbook/index.ts";
import type { SidecarClient } from "../sidecar-client/supervisor.ts";

/** Whose workbook a view shows, as the program knows it. Saves are taken only from a view that is ready. */
export interface SaveOwner {
  readonly workbookSessionId: string;
  readonly rendererEpoch: number;
  readonly ready: boolean;
}

export interface SavedWorkbookEvent {
  readonly workbookSessionId: string;
  readonly path: string;
  /** Digest of the file as it was written. */
  readonly snapshotSha: string;
  readonly sidecarSessionId: string;
}

/** The files that people attach in a view. The owner is the id of the view's page. */
export interface AttachmentStore {
  addPickedPaths(owner: number, paths: readonly string[]): Promise<AddedWorkbookAttachments>;
  addPastedImage(owner: number, bytes: unknown, extension: unknown): Promise<AddedWorkbookAttachments>;
  readText(owner: number, path: unknown, offset?: unknown, maxCharacters?: unknown): Promise<WorkbookAttachmentText>;
  readImage(owner: number, path: unknown): Promise<WorkbookAttachmentImage>;
  revokeView(owner: number): Promise<void>;
}

/** A PNG of what the user picks; nothing when there was no picking. */
export type TakeStill = (
  view: { readonly page: DesktopPage; readonly window: DesktopWindow },
  kinds: readonly ("screen" | "window")[],
) => Promise<Uint8Array | undefined>;

export interface SheetsRuntimeOptions {
  readonly app: DesktopApp;
  /** The bridge script of a workbook's view. */
  readonly preloadPath: string;
  /** A development address of the page, used instead of `rendererFile`. */
  readonly rendererUrl?: string | undefined;
  /** The page's HTML file. */
  readonly rendererFile: string;
  /** Asked anew for every workbook that is opened, so that a restarted sidecar is found. */
  readonly sidecarClient: () => SidecarClient;
  resolveSaveOwner(page: DesktopPage): SaveOwner | undefined;
  onWorkbookSaved(event: SavedWorkbookEvent): Promise<void> | void;
  /** The user opened no workbook in a view that was made for one. */
  onWorkbookOpenCanceled(page: DesktopPage): void;
  /** The user has chosen the file of this page in another view, and is to see it here. */
  onWorkbookOpenedAgain(page: DesktopPage): void;
  /** The paths of the workbooks that were open last, newest first. */
  listRecentWorkbooks(): Promise<readonly string[]>;
  readonly attachments: AttachmentStore;
  readonly takeStill?: TakeStill | undefined;
  log?(message: string, level?: "INFO" | "WARN" | "ERROR"): void;
}
