/** From an empty page to the screen that it shows. Nothing here waits for a frame: the view may be hidden. */

import type { ReactNode } from "react";
import type { SlidesPageGlobals } from "../../../pptx-runtime/src/shared/index.ts";
import { errorCode, errorMessage } from "../../../shared/index.ts";
import {
  adoptDocument,
  announceReady,
  api,
  followDocument,
  installSlidesAdapter,
  RENDER_FIT_WIDTH_PX,
  runtime,
} from "../editor/index.ts";
import { Editor } from "../frame/editor.tsx";
import { serveHost } from "../frame/host-requests.tsx";
import { startAudience } from "../show/index.ts";
import { followAppearance, followTheme } from "./appearance.ts";
import { BootstrapErrorScreen } from "./error-screens.tsx";

export async function startPage(): Promise<ReactNode> {
  if (!hasBridge(window)) return errorScreen("SLIDES_PRELOAD_UNAVAILABLE");
  installSlidesAdapter(window);
  try {
    if ((await runtime.getRuntimeBootstrap()).role !== "audience") return await startEditor();
    await followAppearance();
    return await startAudience();
  } catch (error) {
    const code = errorCode(error) ?? "SLIDES_BOOTSTRAP_FAILED";
    runtime.reportBootstrapFailure(code);
    return errorScreen(code, errorMessage(error));
  }
}

async function startEditor(): Promise<ReactNode> {
  followDocument();
  serveHost();
  const [opened] = await Promise.all([api.consumePendingOpen(RENDER_FIT_WIDTH_PX), followAppearance()]);
  if (opened) adoptDocument(opened);
  await announceReady();
  return <Editor />;
}

function hasBridge(page: Window): page is Window & SlidesPageGlobals {
  return "slidesApi" in page;
}

function errorScreen(code: string, detail = ""): ReactNode {
  followTheme("system");
  return <BootstrapErrorScreen code={code} detail={detail} onRetry={() => location.reload()} />;
}
