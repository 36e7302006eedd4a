import type { DesktopPage, DesktopWindow } from "@quorvel/desktop";
import type { Actor } from "../../../../pptx-runtime/workspace/index.ts";
import type { AsyncMutex, Deferred } from "../../../../shared/index.ts";
import type { ScreenRecording } from "../../../base/index.ts";
import type { RendererFlushHandshake } from "../flush/handshake.ts";
import type { HostedEditor } from "./hosted.ts";

/** The file behind an editor. That of an untitled deck is a draft, which is never saved in place. */
export interface EditorFile {
  readonly path: string;
  readonly untitled: boolean;
  /** The editor shows recovered work that its user hasn't saved yet. */
  readonly isRecovered?: boolean;
}

export interface PathGrant {
  readonly path: string;
  readonly expiresAt: number;
}

/** A page that shows the slides editor, with all that the host keeps for it. Its binding is in the registry. */
export interface Editor {
  /** The id of the editor's page. */
  readonly id: number;
  readonly page: DesktopPage;
  /** The window that shows the page, and its dialogs. */
  readonly window: DesktopWindow;
  readonly role: "editor" | "audience";
  readonly actor: Actor;
  readonly viewEpoch: string;
  /** Gives the page up for dead and keeps its document. Returns at once, and may be called repeatedly. */
  readonly containCrash: () => void;

  /** While it is the page of an editor that lies in a shell window. */
  hosted?: HostedEditor;
  file: EditorFile;
  hasSwitchedDocument: boolean;
  /** Settles when the page shows its present document, or when it is certain that it never will. */
  mounted: Deferred<void>;
  /** Why the page's last attempt to open its document failed, until one succeeds. */
  openError?: Error;
  /** A crash or a reload is being dealt with; no second one starts. */
  crashHandling: boolean;
  /** The access whose page has died. It has no entry in the registry any more. */
  containedAccess?: string | undefined;
  /** The close of its access that is under way. */
  closing?: Promise<boolean> | undefined;

  /** Begins anew with each document. */
  publicApiEventSequence: number;
  internalEventSequence: number;
  /** The last one-way message that was taken, by method. */
  readonly clientSequences: Map<string, number>;

  /** The version of the autosave preference that the page was last given, and the last one that it was skipped for. */
  autoSaveObservedVersion: number;
  autoSaveSkipLogged?: number;

  readonly flushTurn: AsyncMutex;
  flush?: RendererFlushHandshake | undefined;
  readonly snapshotTurn: AsyncMutex;

  /** The video of a screen or window that is being made, or is on its way to a slide. */
  recording?: ScreenRecording | undefined;

  readonly recentPathGrants: Map<string, PathGrant>;
  consumedPathAlias?: PathGrant | undefined;
  /** The paths that the user has picked for exports, with the time when each permission expires. */
  readonly exportGrants: Record<"folder" | "pdf", Map<string, number>>;
  /** The files that it has exported, which its page may have opened. */
  readonly exportedFiles: Set<string>;
}
