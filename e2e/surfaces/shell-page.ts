/** Replaces the conversation page and uses its bridge, to test the main process separately. */
import type { Frame } from "playwright-core";
import type { DesktopEvent, DesktopEventType } from "../../shared/desktop/index.ts";
import type {
  PptxCloseDialogState,
  SurfaceBounds,
  SurfaceControlData,
  SurfaceControlEvent,
  SurfaceControlKind,
  SurfaceControlReply,
  SurfaceControlRequest,
  SurfaceHandle,
} from "../../shared/surfaces/index.ts";
import { type Launcher, SlidesEditor, until } from "../driver/index.ts";

export const SLOT = { x: 420, y: 52, width: 1000, height: 800 };

type Heard = DesktopEvent | SurfaceControlEvent;

export class ShellPage {
  readonly #editors = new WeakSet<Frame>();
  #serial = 0;

  constructor(readonly launcher: Launcher) {}

  /** Loads a document of the page's origin that has the bridge but no script, and listens to events there. */
  async replacePage(): Promise<void> {
    const { launcher } = this;
    const address = new URL("/assets/", launcher.services.FrontendUrl);
    const script = await launcher.page.locator("script[src]").first().getAttribute("src");
    await launcher.page.evaluate(
      `setTimeout(() => location.assign(${JSON.stringify(new URL(script ?? "", address))}))`,
    );
    await launcher.page.waitForURL(/\.js$/);
    await until("the surfaces' host", async () => !(await this.ask({ kind: "snapshot" })).suspended);
    await launcher.page.evaluate(`globalThis.heard = [];
      pptxSurface.onEvent((event) => heard.push(event));
      addEventListener("quorvel:desktop-event", ({ detail }) => heard.push(detail));`);
  }

  invoke<Kind extends SurfaceControlKind>(
    request: { kind: Kind } & SurfaceControlRequest<Kind>,
  ): Promise<SurfaceControlReply<Kind>> {
    return this.launcher.page.evaluate(`pptxSurface.invoke(${JSON.stringify(request)})`);
  }

  async ask<Kind extends SurfaceControlKind>(
    request: { kind: Kind } & SurfaceControlRequest<Kind>,
  ): Promise<SurfaceControlData[Kind]> {
    const reply = await this.invoke<Kind>(request);
    if (!reply.ok) throw new Error(reply.message);
    return reply.data;
  }

  /** Returns the oldest event with this name, and removes it. Waits if there is none. */
  next<Type extends DesktopEventType>(name: Type): Promise<DesktopEvent<Type>>;
  next(name: "document-saved"): Promise<Extract<SurfaceControlEvent, { kind: "document-saved" }>>;
  next(name: string): Promise<Heard> {
    const take = `((at) => at < 0 ? undefined : heard.splice(at, 1)[0])(heard.findIndex((event) => (event.type ?? event.kind) === "${name}"))`;
    return until(name, () => this.launcher.page.evaluate<Heard | undefined>(take));
  }

  /** The latest surface with this title, once it has this lifecycle state. */
  async surface(title: string, lifecycle = "ready-hidden"): Promise<SurfaceHandle> {
    const { surfaceId, surfaceEpoch } = await until(`${title} being ${lifecycle}`, async () => {
      const found = (await this.ask({ kind: "snapshot" })).surfaces.findLast((each) => each.title === title);
      return found?.lifecycle === lifecycle && found;
    });
    return { surfaceId, surfaceEpoch };
  }

  async show(surface: SurfaceHandle, bounds: SurfaceBounds = SLOT): Promise<void> {
    const { rendererEpoch } = await this.ask({ kind: "snapshot" });
    await this.ask({
      kind: "attach-slot",
      surface,
      rendererEpoch,
      revision: ++this.#serial,
      deviceScaleFactor: 1,
      bounds,
    });
    await this.ask({ kind: "activate", surface });
  }

  /** Shows the latest editor, which is that of this file. */
  async showNew(path: string) {
    const surface = await this.surface(path.split(/[\\/]/).at(-1) ?? "");
    await this.show(surface);
    const { program, window } = this.launcher;
    const page = await until("the editor's page", () =>
      window.frames().findLast((frame) => frame.url().includes("/slides/") && !this.#editors.has(frame)),
    );
    this.#editors.add(page);
    const editor = new SlidesEditor(program, window, page, path);
    await editor.stage.waitFor();
    return { surface, editor };
  }

  /** Opens a file like a double click on it. */
  open(path: string) {
    this.launcher.program.launchAgain([path]);
    return this.showNew(path);
  }

  /** Resolves once the question is visible. */
  async question(state: PptxCloseDialogState, theme = "business") {
    const dialog = { requestId: `question-${++this.#serial}`, state, theme, themeClass: "" };
    const answer = this.ask({ kind: "show-close-dialog", dialog });
    answer.catch(() => {});
    const page = await until("the dialog's page", () =>
      this.launcher.window.frames().find((frame) => frame.url().includes("/close-dialog/")),
    );
    await until("the dialog", () => isShown(page));
    await page.locator(`html[data-ui-theme=${theme}] dialog`).waitFor();
    // Uses the keyboard. Until the browser has rendered a new view, clicks reach the one below it.
    async function choose(label: string) {
      // The buttons of an earlier question, which the page may still show, are disabled.
      await page.getByRole("button", { name: label, exact: true, disabled: false }).press("Enter");
      return answer;
    }
    return { page, choose, hide: () => this.ask({ kind: "hide-close-dialog", requestId: dialog.requestId }) };
  }
}

export async function isShown(view: Frame): Promise<boolean> {
  return (await view.frameElement()).isVisible();
}

/** The position of a view, in pixels of the window. */
export async function placeOf(view: Frame) {
  return (await view.frameElement()).boundingBox();
}
