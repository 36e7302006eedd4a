/** Creates the slides host. Its engine is loaded later, so that the conversation page doesn't wait for it. */
import { basename } from "node:path";
import { CodedError, ended, errorMessage } from "../../../shared/index.ts";
import { DeferredUpdateController } from "../../services/index.ts";
import { ask, LateSlidesHost, NativeSlidesLifecyclePort, type Question } from "../../slides/host/index.ts";
import { logMain } from "../log.ts";
import { modelLender } from "../requests/lent-model.ts";
import type { StartedServices } from "../startup/services.ts";
import type { Launcher } from "../state.ts";
import { SlidesGate } from "./gate.ts";
import { inMainWindow, inWindows, type Presentations } from "./presentations.ts";

export async function startSlides(launcher: Launcher, services: StartedServices): Promise<void> {
  const { app, installation, fontScale } = launcher;
  const devRendererUrl = process.env.QUORVEL_PPTX_RENDERER_DEV_URL;
  const host = new LateSlidesHost({
    app,
    installation,
    fontScale,
    devRendererUrl,
    modelLender: modelLender(launcher),
  });
  const presentations =
    launcher.pptxSurfaceMode === "native-view" ? inMainWindow(launcher, host, services.frontendUrl) : inWindows(host);
  const open = async (path: string) => void (await presentations.open(path));
  const gate = createGate(launcher, host, presentations);
  launcher.slides = {
    host,
    gate,
    openPptx: presentations.pickAndOpen,
    openDeck: open,
    openRecovered: presentations.openRecovered,
    ...(presentations.create && { createDeck: presentations.create }),
  };
  await host.startLiveMcp({ ...presentations.agentHooks, processToken: services.options.pptxSurfaceBootstrap.nonce });

  // The engine is loaded early, since this launch will open presentations as soon as the page is there.
  if (!launcher.decks.isIdle) void host.prepare();

  const fixture = process.env.QUORVEL_PPTX_WALKING_SKELETON_FIXTURE;
  if (fixture) await open(fixture);
  void launcher.decks.start(
    (path) => open(path).catch((error) => reportUnopened(launcher, path, error)),
    presentations.isReady,
  );
}

/**
 * Reports a file that couldn't be shown. The person has opened it elsewhere, and would otherwise see nothing happen.
 */
function reportUnopened({ app, mainWindow, quitting }: Launcher, path: string, error: unknown): void {
  logMain(`PPTX activation rejected: ${errorMessage(error)}`, "WARN");
  if (quitting) return;
  // Errors with a code have a message that is written for the person.
  const unexplained = `“${basename(path)}”可能已被移动、已损坏，或正被其他程序使用。`;
  const message = error instanceof CodedError ? error.message : unexplained;
  const box = { type: "warning", title: "无法打开演示文稿", message, buttons: ["确定"] } as const;
  void ended(app.dialogs.showMessageBox(box, mainWindow.getMainWindow()));
}

function createGate(launcher: Launcher, host: LateSlidesHost, { admission, dispose }: Presentations): SlidesGate {
  const { app, mainWindow } = launcher;
  const port = new NativeSlidesLifecyclePort(
    {
      begin: host.beginLifecycle,
      continue: host.continueLifecycle,
      resolve: host.resolveLifecycle,
      cancel: host.cancelLifecycle,
      commit: host.commitLifecycle,
      shutdown: dispose,
    },
    admission,
    new DeferredUpdateController(() => !launcher.osShutdownOnly),
  );
  const askInFront = <Answer>(question: Question<Answer>) => {
    mainWindow.bringToFront();
    return ask(app, question, mainWindow.getMainWindow());
  };
  return new SlidesGate(port, askInFront, {
    deck: host.nameOfDocument,
    unsavedWorkbooks: async () => (await launcher.workbooks?.host.unsavedNames()) ?? [],
  });
}
