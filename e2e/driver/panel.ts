/** The panel beside a thread, and the editors in it. */
import type { Frame, Locator } from "playwright-core";
import type { SurfaceHostSnapshot } from "../../shared/surfaces/index.ts";
import type { Launcher } from "./launcher.ts";
import { BESIDE_SLIDE, SlidesEditor } from "./slides.ts";
import { until } from "./waiting.ts";

export function panelOf(page: Frame): Locator {
  return page.getByRole("region", { name: "文件和链接预览" });
}

export function panelTab(page: Frame, title: string): Locator {
  return panelOf(page).getByRole("listitem").getByRole("button", { name: title, exact: true });
}

export async function closePanelTab(page: Frame, title: string): Promise<void> {
  await panelOf(page)
    .getByRole("button", { name: `关闭 ${title}`, exact: true })
    .click();
}

/** The editors as reported by the main process. */
export async function surfacesOf({ page }: Launcher): Promise<SurfaceHostSnapshot["surfaces"]> {
  return page.evaluate(`pptxSurface.invoke({ kind: "snapshot" }).then(({ data }) => data.surfaces)`);
}

async function viewInSight({ window }: Launcher, address: string, shows: (frame: Frame) => Locator) {
  return until(`a view of ${address}`, async () => {
    for (const frame of window.mainFrame().childFrames()) {
      const isInSight = async () => (await (await frame.frameElement()).isVisible()) && shows(frame).isVisible();
      // A view may be closed meanwhile.
      if (frame.url().includes(address) && (await isInSight().catch(() => false))) return frame;
    }
    return undefined;
  });
}

/** The path of the current tab, as soon as it has a file whose name matches. A save may have changed the path. */
export async function shownPath(page: Frame, name: string | RegExp): Promise<string> {
  return (await panelOf(page).locator("[aria-current=true]", { hasText: name }).getAttribute("title")) ?? "";
}

/** Waits until the visible editor shows the file with this name, and the pointer reaches it. */
export async function editorInPanel(launcher: Launcher, name: string | RegExp): Promise<SlidesEditor> {
  const path = await shownPath(launcher.page, name);
  const page = await viewInSight(launcher, "/pages/slides/", (frame) => frame.getByText(name).first());
  const editor = new SlidesEditor(launcher.program, launcher.window, page, path);
  await editor.stage.waitFor();
  await editor.pointAt(BESIDE_SLIDE);
  return editor;
}

/** The question about unsaved changes, which covers the whole window. */
export function closeDialogOf(launcher: Launcher): Promise<Frame> {
  return viewInSight(launcher, "close-dialog", (frame) => frame.getByRole("button").first());
}
