/** The conversation page and the slides host take about as long as each other, and load in different processes. */
import { ended } from "../../../shared/index.ts";
import { PPTX_SURFACE_CHANNELS } from "../../../shared/surfaces/index.ts";
import type { Launcher } from "../state.ts";
import type { StartedServices } from "./services.ts";

const SCRIPT_FETCHED = `new Promise((fetched) => new PerformanceObserver((list, observer) => {
  if (list.getEntriesByName(document.querySelector("script[src]")?.src).length > 0) fetched(observer.disconnect());
}).observe({ type: "resource", buffered: true }))`;

export async function loadPageAndSlides(launcher: Launcher, services: StartedServices): Promise<void> {
  const { app, mainWindow } = launcher;
  const page = mainWindow.getMainWindow()?.page;
  const scriptFetched = new Promise((arrived) => page?.once("navigated", arrived)).then(() =>
    page?.evaluate(SCRIPT_FETCHED),
  );
  const pageLoaded = mainWindow.loadFrontend(services.frontendUrl);
  // Loading the engine blocks this thread, which every request of the page passes. So it begins when the page has what
  // it needs, and is busy running it.
  const slidesStarted = ended(Promise.race([scriptFetched, pageLoaded])).then(async () => {
    const { startSlides } = await import("../slides/start.ts");
    await launcher.quitting;
    await startSlides(launcher, services);
  });
  app.messages.hold(PPTX_SURFACE_CHANNELS.control, slidesStarted);
  app.messages.hold(PPTX_SURFACE_CHANNELS.theme, slidesStarted);
  try {
    await slidesStarted;
  } catch (error) {
    // Only that page shows a failed start.
    await mainWindow.returnToSplash();
    throw error;
  }
  await pageLoaded;
}
