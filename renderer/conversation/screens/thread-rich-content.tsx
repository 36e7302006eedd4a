import { type ReactNode, useEffect, useMemo } from "react";
import { matchPath } from "react-router";
import { type AgentRecord, routePath } from "../../../shared/conversation/index.ts";
import { type RichContentHost, RichContentProvider } from "../../rich-content/index.ts";
import { useAgents } from "../agents/index.ts";
import { navigateTo, PATHS } from "../base/index.ts";
import { openLinkInBrowserTab } from "../browser/index.ts";
import { getThreadState, onThreadStatesShown } from "../chat/index.ts";
import { useChipVocabulary } from "../composer/index.ts";
import { isDesktopApp, writeClipboardText } from "../desktop/index.ts";
import { openThreadFile } from "../previews/index.ts";
import { generativeUi } from "../settings/index.ts";
import { sendBesideDeck } from "../slides/index.ts";
import { useThread } from "../threads/index.ts";
import { webFiles } from "../web-files/index.ts";
import { expectWorkbook } from "../workbooks/index.ts";

const LINKED_ROUTES = [PATHS.home, PATHS.thread, PATHS.models, PATHS.experts, PATHS.archive, PATHS.trash];

function resolveInAppRoute(target: string): string | undefined {
  const path = target.split(/[?#]/)[0] ?? "";
  return /^\/(?![\\/])/.test(path) && LINKED_ROUTES.some((route) => matchPath(route, path)) ? target : undefined;
}

/** The names to show for agents' handles. A handle that several agents share stays as it is. */
function mentionsOf(agents: readonly AgentRecord[]): Map<string, string> {
  const mentions = new Map<string, string>();
  for (const { mentionPatterns, displayName } of agents) {
    for (const handle of new Set(mentionPatterns.map((pattern) => pattern.toLowerCase()))) {
      mentions.set(handle, mentions.has(handle) ? handle : `@${displayName}`);
    }
  }
  return mentions;
}

function sentUnder(threadId: string, key: string): string | undefined {
  const state = getThreadState(threadId);
  const sent =
    state?.queue.queue.find(({ idempotencyKey }) => idempotencyKey === key) ??
    state?.messages.findLast(({ extra }) => extra?.idempotencyKey === key);
  return sent?.content;
}

function hostFor(
  threadId: string,
  projectPath: string | undefined,
  vocabulary: RichContentHost["vocabulary"],
): RichContentHost {
  return {
    vocabulary,
    basePath: projectPath,
    webFiles,
    copyText: writeClipboardText,
    resolveInAppRoute,
    navigate: navigateTo,
    onOpenExternalLink: isDesktopApp() ? (url, title) => openLinkInBrowserTab(threadId, url, title) : undefined,
    fileUrl: (path) => routePath("streamFile", { query: { path, projectPath } }),
    openFile: (path) => openThreadFile(threadId, path, { userInitiated: true }),
    expectFile: expectWorkbook,
    replies: {
      send: ({ key, text, agentContent, secrets }) =>
        sendBesideDeck(threadId, { content: text, agentContent, secrets, idempotencyKey: key }),
      sent: (key) => sentUnder(threadId, key),
      subscribe: onThreadStatesShown,
    },
  };
}

/** Connects the links, files, choices and forms in a thread's messages to their actions. */
export function ThreadRichContent({ threadId, children }: { readonly threadId: string; readonly children: ReactNode }) {
  const agents = useAgents();
  const projectPath = useThread(threadId)?.projectPath;
  const chips = useChipVocabulary();
  const vocabulary = useMemo(() => ({ ...chips, mentions: mentionsOf(agents) }), [chips, agents]);
  const hidesForms = generativeUi.useSetting(({ value }) => value === false);
  useEffect(() => {
    if (generativeUi.useSetting.getState().value === undefined) void generativeUi.load();
  }, []);
  const host = useMemo(
    () => ({ ...hostFor(threadId, projectPath, vocabulary), hidesForms }),
    [threadId, projectPath, vocabulary, hidesForms],
  );
  return <RichContentProvider value={host}>{children}</RichContentProvider>;
}
