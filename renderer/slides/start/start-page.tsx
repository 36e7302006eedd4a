/** Makes the screen that shows the opened document. Nothing here waits for a frame, since the view may be hidden. */
import type { ReactNode } from "react";
import type { OpenResult } from "../../../pptx-runtime/contract/index.ts";
import { errorCode, errorMessage } from "../../../shared/index.ts";
import { UiRoot } from "../../ui-kit/index.ts";
import { adoptDocument, announceReady, followDocument, runtime } from "../editor/index.ts";
import { Editor } from "../frame/editor.tsx";
import { serveHost } from "../frame/host-requests.tsx";
import { startAudience } from "../show/index.ts";
import { followTheme } from "./appearance.ts";
import { BootstrapErrorScreen } from "./error-screens.tsx";
import type { Opening } from "./open-document.ts";

/** The content of the page. Without an opening, the page has no way to the main process. */
export async function startPage(opening: Promise<Opening> | undefined): Promise<ReactNode> {
  return <UiRoot>{opening ? await screenOf(opening) : errorScreen("SLIDES_PRELOAD_UNAVAILABLE")}</UiRoot>;
}

async function screenOf(opening: Promise<Opening>): Promise<ReactNode> {
  try {
    const document = await opening;
    return document.role === "editor" ? await startEditor(document.opened) : await startAudience();
  } catch (error) {
    const code = errorCode(error) ?? "SLIDES_BOOTSTRAP_FAILED";
    runtime.reportBootstrapFailure(code);
    // Beside a conversation, opening another file is left to the page around the editor.
    return errorScreen(code, errorMessage(error), runtime.hasConversation ? undefined : runtime.openInstead);
  }
}

async function startEditor(opened: OpenResult | undefined): Promise<ReactNode> {
  followDocument();
  serveHost();
  if (opened) adoptDocument(opened);
  // If the document has changed meanwhile, the change comes with this answer.
  await announceReady();
  return <Editor />;
}

function errorScreen(code: string, detail = "", onOpenInstead?: (what: "picked" | "blank") => void): ReactNode {
  followTheme("system");
  return (
    <BootstrapErrorScreen code={code} detail={detail} onRetry={() => location.reload()} onOpenInstead={onOpenInstead} />
  );
}
