/** Manages the audience's window on the other display. It can only read the presenter's document. */
import type { Display } from "@quorvel/desktop";
import { SLIDES_FIT_WIDTH_PX } from "../../../../pptx-runtime/contract/index.ts";
import type { Actor, WorkspaceEvent } from "../../../../pptx-runtime/workspace/index.ts";
import { ended, isOneOf } from "../../../../shared/index.ts";
import { isAlreadyClosedAccess } from "../documents/close.ts";
import { admitEditor, loadEditor, prepareView } from "../editors/admission.ts";
import { destroyEditor } from "../editors/release.ts";
import { sendPublicApiEvent } from "../messages/outgoing.ts";
import type { Editor } from "../state/editor.ts";
import type { SlidesHost } from "../state/host.ts";
import { accessOf, requireEntry } from "../state/lookups.ts";
import type { PresenterShow } from "../state/show.ts";
import { dropPendingInk } from "./mirror.ts";
import { place } from "./placement.ts";

const WINDOW = { title: "Lumaro Slides", backgroundColor: "#000000" };

export async function openAudience(host: SlidesHost, show: PresenterShow, { bounds }: Display): Promise<void> {
  const { workspace, registry } = host;
  const { presenter } = show;
  const { actorId } = presenter.actor;
  const actor: Actor = { kind: "human", actorId, permissions: new Set(["read", "manage-views"]) };
  const view = await prepareView(host, { file: presenter.file, resumingAs: actor, role: "audience" });
  const window = await host.options.app.createWindow({ ...WINDOW, ...view.pageOptions, bounds });
  const dismiss = () => void (show.audience === audience && dismissAudience(host, show));
  const audience = admitEditor(host, view, {
    page: window.page,
    window,
    containCrash: dismiss,
    handOverReload: dismiss,
  });
  show.audience = audience;
  window.on("closed", dismiss);

  const entry = requireEntry(host, audience);
  const { accessToken } = await workspace.attachActorToAccess(show.ownerAccessToken, actor);
  registry.bindAccess(entry, accessToken);
  const { viewToken } = await workspace.attachView(accessToken, {
    viewId: `audience:${audience.id}`,
    fitWidthPx: SLIDES_FIT_WIDTH_PX,
    sink: (event) => announceChange(host, show, event),
  });
  registry.bindView(entry, viewToken);
  await loadEditor(host, audience);
  await place(window, { bounds, state: "fullscreen" });
  // The presenter's page handles the keys, even after a click on the audience's window.
  audience.page.on("focus", () => {
    if (show.audience === audience) void ended(presenter.window.focus().then(() => presenter.page.focus()));
  });
}

/** Closes the audience's window, even if its access can't be closed. */
export async function dismissAudience(host: SlidesHost, show: PresenterShow): Promise<void> {
  const { audience } = show;
  if (!audience) return;
  show.audience = undefined;
  dropPendingInk(show);
  await ended(closeAudienceAccess(host, audience));
  destroyEditor(host, audience);
}

/** Closes an audience's access without a question, since an audience has no changes of its own. */
export async function closeAudienceAccess(host: SlidesHost, audience: Editor): Promise<boolean> {
  const access = accessOf(host, audience);
  if (access === undefined) return true;
  try {
    const status = await host.workspace.beginCloseAccess(access, "window-closed");
    if ("handle" in status) await host.workspace.cancelAccessClose(status.handle);
    return status.status === "closed";
  } catch (error) {
    return isAlreadyClosedAccess(error);
  }
}

function announceChange(host: SlidesHost, { audience, ownerAccessToken }: PresenterShow, { kind }: WorkspaceEvent) {
  if (!audience || !isOneOf(kind, ["document-changed", "document-reset", "resync-required"])) return;
  const { slides, sizeEmu } = host.workspace.querySnapshot(ownerAccessToken);
  sendPublicApiEvent(host, audience, "onDeckChanged", { slides: [...slides], size: sizeEmu });
}
