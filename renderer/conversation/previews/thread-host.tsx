import { useMemo, useSyncExternalStore } from "react";
import { FilePreview, type PreviewHost, PreviewHostProvider } from "../../previews/index.ts";
import { apiFetch, callBackend } from "../backend-access/index.ts";
import { openLinkInBrowserTab } from "../browser/index.ts";
import { isRunning, sendThreadMessage, type ThreadState, useThreadState } from "../chat/index.ts";
import { isDesktopApp, saveToDownloads, writeClipboardText } from "../desktop/index.ts";
import { useThread } from "../threads/index.ts";
import { webFiles } from "../web-files/index.ts";
import { openThreadFile, turnPage } from "./opening.ts";
import { ReportExport } from "./report-export.tsx";

function hostFor(threadId: string): PreviewHost {
  return {
    call: callBackend,
    fetch: apiFetch,
    webFiles,
    copyText: writeClipboardText,
    saveFile: saveToDownloads,
    ReportExport,
    sendMessage: (message) => sendThreadMessage(threadId, message),
    openFile: (path) => openThreadFile(threadId, path, { userInitiated: true }),
    turnPage: (from, to) => turnPage(threadId, from, to),
    openLink(url, title) {
      if (!URL.canParse(url)) return;
      if (isDesktopApp()) openLinkInBrowserTab(threadId, url, title);
      else window.open(url, "_blank", "noopener,noreferrer");
    },
  };
}

/** A value that changes when an agent may have written a file, which any tool can do. */
function agentWork(state: ThreadState): string {
  const reply = state.messages.findLast(({ toolEvents }) => toolEvents?.length);
  return [reply?.id, reply?.toolEvents?.filter(({ type }) => type === "tool_result").length, isRunning(state)].join();
}

let returns = 0;

/** Calls `notify` when the person returns to the page, since they may have changed files in another program. */
function onReturn(notify: () => void): () => void {
  const count = () => {
    returns += 1;
    notify();
  };
  addEventListener("focus", count);
  return () => removeEventListener("focus", count);
}

interface ThreadFilePreviewProps {
  readonly threadId: string;
  readonly path: string;
  readonly name: string;
}

export function ThreadFilePreview({ threadId, path, name }: ThreadFilePreviewProps) {
  const projectPath = useThread(threadId)?.projectPath;
  const host = useMemo(() => hostFor(threadId), [threadId]);
  const changes = [useThreadState(threadId, agentWork), useSyncExternalStore(onReturn, () => returns)].join();
  return (
    <PreviewHostProvider value={host}>
      <FilePreview key={`${projectPath}\n${path}`} file={{ path, projectPath, name }} changes={changes} />
    </PreviewHostProvider>
  );
}
