/**
 * The slides page: the editor, or the audience's view of a show. The code that draws the first slide is built as a file
 * of its own, and the rest runs only when that slide has been drawn.
 */
import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";
import type { RenderSlide, SlidesPageGlobals } from "../../pptx-runtime/contract/index.ts";
import { deferred, ended } from "../../shared/index.ts";
import { restoreTheme } from "../ui-kit/index.ts";
import { FirstSight } from "./frame/first-sight.tsx";
import { openDocument } from "./start/open-document.ts";

/** Starts the page. The module doesn't await this, since the code that is imported here waits for the module. */
async function start(): Promise<void> {
  restoreTheme();
  const root = createRoot(document.getElementById("root") ?? document.body);
  const first = deferred<RenderSlide | undefined>();
  const opening = hasBridge(window) ? openDocument(window, first.resolve) : undefined;
  // There is no first slide for an audience, nor in an editor whose file can't be opened.
  void ended(Promise.resolve(opening)).then(() => first.resolve(undefined));
  const slide = await first.promise;
  if (slide) flushSync(() => root.render(<FirstSight slide={slide} />));
  const { startPage } = await import("./start/start-page.tsx");
  root.render(await startPage(opening));
}

function hasBridge(page: Window): page is Window & SlidesPageGlobals {
  return "slidesApi" in page;
}

void start();
