/** The options that the program passes to the engine before the first view is created. */
import type { DesktopApp, DesktopPage, DesktopWindow } from "@quorvel/desktop";
import type {
  AddedWorkbookAttachments,
  WorkbookAttachmentImage,
  WorkbookAttachmentText,
} from "../../../shared/workbook/index.ts";
import type { SidecarClient } from "../sidecar-client/supervisor.ts";

/** The workbook of a view, as the program identifies it. Saves are only accepted if the view is ready. */
export interface SaveOwner {
  readonly workbookSessionId: string;
  readonly rendererEpoch: number;
  readonly ready: boolean;
}

export interface SavedWorkbookEvent {
  readonly workbookSessionId: string;
  readonly path: string;
  /** The digest of the written file. */
  readonly snapshotSha: string;
  readonly sidecarSessionId: string;
}

/** Files that people attach in a view. The owner is the id of the view's page. */
export interface AttachmentStore {
  addPickedPaths(owner: number, paths: readonly string[]): Promise<AddedWorkbookAttachments>;
  addPastedImage(owner: number, bytes: unknown, extension: unknown): Promise<AddedWorkbookAttachments>;
  readText(owner: number, path: unknown, offset?: unknown, maxCharacters?: unknown): Promise<WorkbookAttachmentText>;
  readImage(owner: number, path: unknown): Promise<WorkbookAttachmentImage>;
  revokeView(owner: number): Promise<void>;
}

/** Lets the person pick a screen or window, and returns a PNG of it. Undefined if they cancel. */
type TakeStill = (
  view: { readonly page: DesktopPage; readonly window: DesktopWindow },
  kinds: readonly ("screen" | "window")[],
) => Promise<Uint8Array | undefined>;

export interface SheetsRuntimeOptions {
  readonly app: DesktopApp;
  /** The path of the bridge script for a workbook's view. */
  readonly preloadPath: string;
  /** The address of the page on the development server, used instead of `rendererFile`. */
  readonly rendererUrl?: string | undefined;
  /** The path of the page's HTML file. */
  readonly rendererFile: string;
  /** Called for every workbook that is opened, so that a restarted sidecar is used. */
  readonly sidecarClient: () => SidecarClient;
  resolveSaveOwner(page: DesktopPage): SaveOwner | undefined;
  onWorkbookSaved(event: SavedWorkbookEvent): Promise<void> | void;
  /** The person has cancelled the choice of a workbook in a view that was created for it. */
  onWorkbookOpenCanceled(page: DesktopPage): void;
  /** The person has chosen a file that this page already shows, so it should come to the front. */
  onWorkbookOpenedAgain(page: DesktopPage): void;
  /** The paths of the recently opened workbooks, the latest first. */
  listRecentWorkbooks(): Promise<readonly string[]>;
  readonly attachments: AttachmentStore;
  readonly takeStill?: TakeStill | undefined;
  log?(message: string, level?: "INFO" | "WARN" | "ERROR"): void;
}
