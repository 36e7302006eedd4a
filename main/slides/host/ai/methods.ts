import { join } from "node:path";
import type { SlidesArgs } from "../../../../pptx-runtime/contract/index.ts";
import {
  type AiMethod,
  listStyleTemplates,
  loadStyleTemplate,
  saveStyleSidecar,
  saveStyleTemplate,
} from "../../ai/index.ts";
import type { PlatformCall, PlatformMethods } from "../platform/methods.ts";

function served<Method extends AiMethod>(method: Method) {
  return ({ host, editor, accessToken, context }: PlatformCall, ...args: SlidesArgs<Method>) =>
    host.ai.service.invoke(editor.id, accessToken, method, args, context.resourceRevisions);
}

function templatesFolder({ host }: PlatformCall): string {
  return join(host.options.app.paths.userData, "style-templates");
}

export const aiMethods = {
  getAiSettings: served("getAiSettings"),
  setAiSettings: served("setAiSettings"),
  aiStream: served("aiStream"),
  aiStreamCancel: served("aiStreamCancel"),
  aiLogRunFailure: served("aiLogRunFailure"),
  aiBrwStatus: served("aiBrwStatus"),
  brwStatus: served("brwStatus"),
  aiBrwLogin: served("aiBrwLogin"),
  webSearch: served("webSearch"),
  imageSearch: served("imageSearch"),
  generateImage: served("generateImage"),
  analyzeMedia: served("analyzeMedia"),
  cloudGenStatus: served("cloudGenStatus"),
  cloudGeneratePage: served("cloudGeneratePage"),
  localGeneratePage: served("localGeneratePage"),

  saveStyleSidecar: ({ editor: { file } }, style) =>
    file.untitled ? { ok: false } : saveStyleSidecar(file.path, style),
  saveStyleTemplate: (call, name, style) => saveStyleTemplate(templatesFolder(call), name, style),
  listStyleTemplates: (call) => listStyleTemplates(templatesFolder(call)),
  loadStyleTemplate: (call, name) => loadStyleTemplate(templatesFolder(call), name),
} satisfies PlatformMethods;
