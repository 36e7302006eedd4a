import { McpServer } from "@modelcontextprotocol/sdk/server/mcp.js";
import { SessionAssets } from "../files/session-assets.ts";
import { callTool } from "../framework/call-tool.ts";
import { FoundPages } from "../framework/found-pages.ts";
import type { Tool } from "../framework/tool.ts";
import type { ToolSession } from "../framework/tool-session.ts";
import { applyOpsTool } from "./apply-ops-tool.ts";
import { registerAssetTool, registerMediaTool } from "./asset-tools.ts";
import { batchReplaceTextTool } from "./batch-text-tool.ts";
import { addChartTool, addTableTool, batchAddLabelTool } from "./block-tools.ts";
import { composeDeckTool } from "./compose-deck-tool.ts";
import { describeOpsTool } from "./describe-ops-tool.ts";
import { suggestFontSizeTool } from "./font-advice-tool.ts";
import * as history from "./history-tools.ts";
import { insertWebImageTool, replaceImageTool } from "./image-tools.ts";
import * as inspection from "./inspection-tools.ts";
import { appendSlideTool, composeSlideTool } from "./new-page-tools.ts";
import { deleteSlideTool, duplicateSlideTool, moveSlideTool } from "./page-order-tools.ts";
import * as read from "./read-tools.ts";
import * as restyling from "./restyling-tools.ts";
import { executeSlideScriptTool } from "./script-tool.ts";
import { openPptxTool, pingTool, switchFileTool } from "./session-tools.ts";
import { prepareSlideShellTool } from "./shell-tool.ts";
import { createTemplateFamilyTool, installTemplateTool } from "./template-tools.ts";
import * as text from "./text-tools.ts";

/** All tools, in the order in which agents see them. */
export const TOOLS: readonly Tool[] = [
  openPptxTool,
  switchFileTool,
  pingTool,
  read.getDeckOutlineTool,
  read.readSlideTool,
  suggestFontSizeTool,
  read.renderSlideTool,
  read.snapshotSlideTool,
  read.checkLayoutTool,
  executeSlideScriptTool,
  inspection.getNativeCapabilitiesTool,
  inspection.checkNativeContractTool,
  inspection.readTemplateStructureTool,
  createTemplateFamilyTool,
  installTemplateTool,
  registerMediaTool,
  registerAssetTool,
  describeOpsTool,
  applyOpsTool,
  prepareSlideShellTool,
  composeDeckTool,
  batchAddLabelTool,
  text.replaceTextTool,
  batchReplaceTextTool,
  text.replaceTextWithReflowTool,
  text.findReplaceDisplayTextTool,
  restyling.organizeDeckSectionsTool,
  restyling.applySemanticThemeTool,
  restyling.normalizeTitleStyleTool,
  restyling.lightCleanupSlidesTool,
  restyling.reflowCardsTool,
  restyling.refreshExecutiveStyleTool,
  appendSlideTool,
  composeSlideTool,
  duplicateSlideTool,
  moveSlideTool,
  deleteSlideTool,
  addChartTool,
  addTableTool,
  history.beginAiRunTool,
  history.commitAiRunTool,
  history.listAiSnapshotsTool,
  history.restoreAiSnapshotTool,
  history.cancelAiRunTool,
  history.undoTool,
  history.redoTool,
  history.savePptxTool,
  insertWebImageTool,
  replaceImageTool,
];

/** Builds the tool server of an MCP session, which has its own assets and request ids. */
export function buildLiveMcpServer(given: Omit<ToolSession, "assets" | "foundPages" | "replays">): McpServer {
  const session: ToolSession = {
    ...given,
    assets: new SessionAssets(),
    foundPages: new FoundPages(),
    replays: new Map(),
  };
  const server = new McpServer({ name: "pptx-mcp", version: "0.3.0" });
  for (const tool of TOOLS.filter(({ isOffered }) => isOffered?.(session) ?? true)) {
    const { name, description, schema: inputSchema } = tool;
    // Clients ask people for permission before they call a tool that could change something.
    const annotations = { readOnlyHint: tool.kind === "read" || tool.changesNothing === true };
    server.registerTool(name, { description, inputSchema, annotations }, (args) => callTool(session, tool, args));
  }
  return server;
}
