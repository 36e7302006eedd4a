import type { Display, Unsubscribe } from "@quorvel/desktop";
import type { ShowSyncState } from "../../../../pptx-runtime/contract/index.ts";
import type { ShowInk } from "../show/ink.ts";
import type { Placement } from "../show/placement.ts";
import type { Editor } from "./editor.ts";

/** A show with the presenter's view. It runs under the one lease, so the host has one at most. */
export interface PresenterShow {
  readonly presenter: Editor;
  readonly ownerAccessToken: string;
  readonly ownerWindowState: Placement;
  readonly ink: ShowInk;
  inkSnapshotSequence: number;
  lastSync?: ShowSyncState;
  audience?: Editor | undefined;
  /** Where the audience's window belongs. A swap doesn't change it. */
  audienceDisplay?: Display | undefined;
  /** Sent again until the audience acknowledges it. */
  pendingInk?: { readonly eventId: string; readonly sequence: number; readonly timer: NodeJS.Timeout } | undefined;
  stopWatchingDisplays?: Unsubscribe;
}
