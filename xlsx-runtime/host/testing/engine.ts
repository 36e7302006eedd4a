/** The engine with a scripted desktop and real files. The service of the sidecar runs in the same process. */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { DesktopApp, DesktopPage, DesktopWindow, MessageBoxOptions } from "@quorvel/desktop";
import { onTestFinished } from "vitest";
import { PptxAttachmentBroker } from "../../../main/slides/ai/index.ts";
import { Emitter } from "../../../packages/desktop/base/events.ts";
import { MessageHub } from "../../../packages/desktop/bridge/message-hub.ts";
import type { PageEvents } from "../../../packages/desktop/page/page-events.ts";
import {
  WORKBOOK_CHANNELS,
  type WorkbookEvent,
  type WorkbookNotice,
  type WorkbookRequest,
} from "../../../shared/workbook/index.ts";
import { createSidecarService } from "../../sidecar/service.ts";
import {
  configureSheetsRuntime,
  createSheetsView,
  registerSheetsWorkbookSession,
  type SavedWorkbookEvent,
} from "../index.ts";
import { type SidecarClient, SidecarGoneError } from "../sidecar-client/supervisor.ts";

/** The person's answers in dialogs: buttons for message boxes, and paths for file dialogs. */
interface Script {
  /** A question with "none" remains open until it is closed by the program. */
  readonly buttons: (number | "none")[];
  readonly paths: (string | undefined | Promise<string | undefined>)[];
  readonly recent: string[];
}

function sidecar() {
  const service = createSidecarService();
  const state = { isGone: false };
  const client: SidecarClient = {
    get isGone() {
      return state.isGone;
    },
    async call(method, request) {
      if (state.isGone) throw new SidecarGoneError("XLSX_SIDECAR_GONE", "gone");
      // Data is copied, as between two processes.
      return structuredClone(await service[method](structuredClone(request)));
    },
  };
  return { client, end: () => Object.assign(state, { isGone: true }) };
}

export function testEngine() {
  const folder = mkdtempSync(join(tmpdir(), "quorvel-engine-"));
  const messages = new MessageHub<DesktopPage>();
  const script: Script = { buttons: [], paths: [], recent: [] };
  const questions: string[] = [];
  const savePickers: string[][] = [];
  const saved: SavedWorkbookEvent[] = [];
  const canceled: number[] = [];
  const openedAgain: number[] = [];
  let current = sidecar();
  const owner = { workbookSessionId: "xlsx-workbook:test", rendererEpoch: 1, ready: true };
  let lastPageId = 0;

  const app = {
    messages,
    paths: { userData: join(folder, "data"), documents: folder },
    session: () => ({ setPermissionHandler() {} }),
    dialogs: {
      async showMessageBox({ message, signal }: MessageBoxOptions) {
        questions.push(message);
        const button = script.buttons.shift() ?? -1;
        if (button === "none") await new Promise((resolve) => signal?.addEventListener("abort", resolve));
        return { button: button === "none" ? -1 : button, checked: false };
      },
      showOpenDialog: async () => [await script.paths.shift()].filter((path) => path !== undefined),
      async showSaveDialog({ title, defaultPath }: { title: string; defaultPath: string }) {
        savePickers.push([title, defaultPath]);
        return script.paths.shift();
      },
    },
  };
  const end = configureSheetsRuntime({
    app: app as unknown as DesktopApp,
    preloadPath: "workbook.js",
    rendererFile: "/pages/workbook/index.html",
    attachments: new PptxAttachmentBroker(join(folder, "attachments")),
    sidecarClient: () => current.client,
    resolveSaveOwner: () => owner,
    onWorkbookSaved: (event) => void saved.push(event),
    onWorkbookOpenCanceled: (page) => void canceled.push(page.id),
    onWorkbookOpenedAgain: (page) => void openedAgain.push(page.id),
    listRecentWorkbooks: async () => script.recent,
  });
  onTestFinished(() => {
    end();
    rmSync(folder, { recursive: true, force: true, maxRetries: 10 });
  });

  function openView() {
    const events = new Emitter<PageEvents>();
    const sent: [WorkbookEvent, ...unknown[]][] = [];
    const tell = (name: WorkbookNotice, ...args: unknown[]) => messages.deliver(WORKBOOK_CHANNELS[name], sender, args);
    const answers: Partial<Record<WorkbookEvent, (message: never) => void>> = {
      changesRequest: () => tell("reportChangesTold"),
    };
    const page = {
      id: ++lastPageId,
      isDestroyed: false,
      isCrashed: false,
      isLoading: false,
      on: events.on.bind(events),
      loadFile: async () => {},
      send(channel: string, ...args: unknown[]) {
        const name = channel.replace(/^workbook:/, "") as WorkbookEvent;
        sent.push([name, ...args]);
        queueMicrotask(() => answers[name]?.(args[0] as never));
      },
    };
    const window = { createView: () => ({ page }) } as unknown as DesktopWindow;
    const view = createSheetsView(window);
    registerSheetsWorkbookSession(view.page, owner.workbookSessionId);
    const sender = { page: view.page, frameId: "frame", isMainFrame: true, url: "file:///" } as const;
    return {
      page: view.page,
      window,
      state: page,
      sent,
      answers,
      emit: events.emit.bind(events),
      ask: async <Answer>(name: WorkbookRequest, ...args: unknown[]) =>
        (await messages.answer(WORKBOOK_CHANNELS[name], sender, args)) as Answer,
      tell,
    };
  }

  return {
    folder,
    script,
    questions,
    savePickers,
    saved,
    canceled,
    openedAgain,
    owner,
    openView,
    /** Ends the sidecar. The next request uses a new one. */
    loseSidecar() {
      current.end();
      current = sidecar();
    },
  };
}

export type TestView = ReturnType<ReturnType<typeof testEngine>["openView"]>;
