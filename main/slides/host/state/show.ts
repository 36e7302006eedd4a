import type { Display, Unsubscribe } from "@quorvel/desktop";
import type { ShowSyncState } from "../../../../pptx-runtime/contract/index.ts";
import type { ShowInk } from "../show/ink.ts";
import type { Placement } from "../show/placement.ts";
import type { Editor } from "./editor.ts";

/** A show with the presenter's view. The host has at most one, since only one slide show can run at a time. */
export interface PresenterShow {
  readonly presenter: Editor;
  readonly ownerAccessToken: string;
  readonly ownerWindowState: Placement;
  readonly ink: ShowInk;
  inkSnapshotSequence: number;
  lastSync?: ShowSyncState;
  audience?: Editor | undefined;
  /** The display for the audience's window. It doesn't change when the displays are swapped. */
  audienceDisplay?: Display | undefined;
  /** The last drawing event. It is sent again until the audience acknowledges it. */
  pendingInk?: { readonly eventId: string; readonly sequence: number; readonly timer: NodeJS.Timeout } | undefined;
  stopWatchingDisplays?: Unsubscribe;
}
