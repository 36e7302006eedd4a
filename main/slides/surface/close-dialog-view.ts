/**
 * Shows the questions about a close. The conversation page lies beneath the editors, so its questions are shown in a
 * transparent view above the whole window, and the editors stay visible. Only the question about a running task is
 * shown by the editor itself.
 */
import type { DesktopPage, DesktopView, Unsubscribe } from "@quorvel/desktop";
import { SLIDES_CHANNELS } from "../../../pptx-runtime/contract/index.ts";
import { type Deferred, deferred } from "../../../shared/index.ts";
import {
  allowsPptxCloseDialogAction,
  CLOSE_DIALOG_CHANNELS,
  closeDialogChoice,
  type PptxCloseDialogAction,
  type PptxCloseDialogRequest,
} from "../../../shared/surfaces/index.ts";
import { bridgePath, pagePath } from "../../base/index.ts";
import type { PptxSurfaceOptions } from "./state.ts";

/** The name under which the page and its bridge script are built. */
const PAGE = "close-dialog";

type Surroundings = Pick<PptxSurfaceOptions, "app" | "installation" | "fontScale" | "window">;

interface Pending {
  readonly request: PptxCloseDialogRequest;
  readonly answer: Deferred<PptxCloseDialogAction | null>;
  isAnswered: boolean;
}

export class PptxCloseDialogView {
  readonly #around: Surroundings;
  readonly #activeEditor: () => DesktopPage | undefined;
  readonly #subscriptions: Unsubscribe[];
  #overlay: { readonly view: DesktopView; readonly loaded: Promise<void> } | undefined;
  #prompt: { readonly editor: DesktopPage; readonly subscriptions: Unsubscribe[] } | undefined;
  #pending: Pending | undefined;

  constructor(around: Surroundings, activeEditor: () => DesktopPage | undefined) {
    this.#around = around;
    this.#activeEditor = activeEditor;
    this.#subscriptions = [
      around.window.on("resize", () => this.#place()),
      ...[CLOSE_DIALOG_CHANNELS.action, SLIDES_CHANNELS.taskCloseAction].map((channel) =>
        around.app.messages.on(channel, ({ page }, choice) => this.#onAction(page, choice)),
      ),
    ];
  }

  /**
   * Shows a dialog and returns the person's choice. Null if it was hidden or replaced before that. If another dialog
   * follows, the view stays visible in between.
   */
  async show(request: PptxCloseDialogRequest): Promise<PptxCloseDialogAction | null> {
    const isForEditor = request.state.kind === "task-close-confirm";
    if (isForEditor || this.#prompt) this.hide();
    this.#pending?.answer.resolve(null);
    const pending: Pending = { request, answer: deferred(), isAnswered: false };
    this.#pending = pending;
    try {
      if (isForEditor) this.#showInEditor(request.requestId);
      else await this.#showOverlay(pending);
    } catch (error) {
      this.hide(request.requestId);
      this.#releaseOverlay();
      throw error;
    }
    return pending.answer.promise;
  }

  /** Hides the dialog; with an id, only if it shows that request. */
  hide(requestId?: string): void {
    if (requestId !== undefined && requestId !== this.#pending?.request.requestId) return;
    for (const unsubscribe of this.#prompt?.subscriptions ?? []) unsubscribe();
    this.#prompt?.editor.send(SLIDES_CHANNELS.taskCloseState, null);
    this.#prompt = undefined;
    this.#pending?.answer.resolve(null);
    this.#pending = undefined;
    if (!this.#overlay?.view.isVisible) return;
    this.#overlay.view.setVisible(false);
    (this.#activeEditor() ?? this.#around.window.page).focus();
  }

  /** Raises the view above others that were created meanwhile, such as that of an agent's deck. */
  keepOnTop(): void {
    if (this.#overlay?.view.isVisible) this.#overlay.view.raise();
  }

  dispose(): void {
    this.hide();
    for (const unsubscribe of this.#subscriptions) unsubscribe();
    this.#releaseOverlay();
  }

  #showInEditor(requestId: string): void {
    const editor = this.#activeEditor();
    if (!editor || editor.isDestroyed) throw new Error("PPT editor is unavailable");
    const endings = ["destroyed", "renderer-gone", "will-navigate"] as const;
    this.#prompt = { editor, subscriptions: endings.map((name) => editor.on(name, () => this.hide())) };
    editor.send(SLIDES_CHANNELS.taskCloseState, requestId);
    editor.focus();
  }

  async #showOverlay(pending: Pending): Promise<void> {
    this.#overlay ??= this.#loadOverlay();
    const { view, loaded } = this.#overlay;
    await loaded;
    if (this.#pending !== pending) return;
    this.#place();
    view.page.setZoomFactor(this.#around.fontScale.getFontScale());
    view.page.send(CLOSE_DIALOG_CHANNELS.request, pending.request);
    view.raise();
    view.setVisible(true);
    view.page.focus();
  }

  #loadOverlay() {
    const { app, installation, window } = this.#around;
    const view = window.createView({
      session: app.session("quorvel-close-dialog"),
      bridge: { script: { path: bridgePath(installation, PAGE) }, channels: [CLOSE_DIALOG_CHANNELS.action] },
      backgroundColor: "transparent",
    });
    view.page.on("will-navigate", (request) => request.preventDefault());
    view.page.on("renderer-gone", () => {
      // This isn't a "cancel": the page requests the state of the close, and shows the dialog again.
      if (!this.#prompt) {
        this.#pending?.answer.reject(new Error("PPTX close dialog renderer became unavailable"));
        this.#pending = undefined;
      }
      this.#releaseOverlay();
    });
    return { view, loaded: view.page.loadFile(pagePath(installation, PAGE)) };
  }

  #place(): void {
    this.#overlay?.view.setBounds({ x: 0, y: 0, ...this.#around.window.contentSize });
  }

  #releaseOverlay(): void {
    this.#overlay?.view.close();
    this.#overlay = undefined;
  }

  #onAction(sender: DesktopPage, value: unknown): void {
    const pending = this.#pending;
    const choice = closeDialogChoice.safeParse(value).data;
    if (sender !== (this.#prompt?.editor ?? this.#overlay?.view.page) || !choice || !pending) return;
    const { requestId, state } = pending.request;
    if (pending.isAnswered || choice.requestId !== requestId || !allowsPptxCloseDialogAction(state, choice.action))
      return;
    pending.isAnswered = true;
    pending.answer.resolve(choice.action);
    // Otherwise the dialog stays until the page replaces or hides it.
    if (this.#prompt || choice.action === "cancel") this.hide();
  }
}
