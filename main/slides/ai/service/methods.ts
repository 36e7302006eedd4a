/**
 * The methods of the AI service. Their arguments have been checked against the schema, but the service often has
 * tighter limits.
 */
import type { SlidesArgs, SlidesMethod, SlidesResult } from "../../../../pptx-runtime/contract/index.ts";
import { getAiSettings, setAiSettings } from "../settings/settings.ts";
import { aiBrwLogin, aiBrwStatus, brwStatus } from "../tools/account.ts";
import { analyzeMedia, generateImage } from "../tools/media.ts";
import { cloudGeneratePage, cloudGenStatus, localGeneratePage } from "../tools/pages.ts";
import { imageSearch, webSearch } from "../tools/search.ts";
import { aiLogRunFailure } from "./failure-log.ts";
import type { AiCall } from "./state.ts";
import { aiStream, aiStreamCancel } from "./streams.ts";

interface Row<Method extends SlidesMethod> {
  run(call: AiCall, ...args: SlidesArgs<Method>): SlidesResult<Method> | Promise<SlidesResult<Method>>;
  /**
   * What happens to a call during a quit: it is served, or refused. For the last two, the quit also waits for running
   * calls, and can cancel those that are "cancellable".
   */
  readonly atQuit: "served" | "refused" | "awaited" | "cancellable";
}

// biome-ignore format: a table
const ROWS = {
  getAiSettings:     { run: getAiSettings,     atQuit: "served" },
  setAiSettings:     { run: setAiSettings,     atQuit: "awaited" },
  aiStream:          { run: aiStream,          atQuit: "cancellable" },
  aiStreamCancel:    { run: aiStreamCancel,    atQuit: "served" },
  aiLogRunFailure:   { run: aiLogRunFailure,   atQuit: "refused" },
  aiBrwStatus:       { run: aiBrwStatus,       atQuit: "served" },
  brwStatus:         { run: brwStatus,         atQuit: "served" },
  aiBrwLogin:        { run: aiBrwLogin,        atQuit: "awaited" },
  webSearch:         { run: webSearch,         atQuit: "awaited" },
  imageSearch:       { run: imageSearch,       atQuit: "awaited" },
  generateImage:     { run: generateImage,     atQuit: "awaited" },
  analyzeMedia:      { run: analyzeMedia,      atQuit: "awaited" },
  cloudGenStatus:    { run: cloudGenStatus,    atQuit: "refused" },
  cloudGeneratePage: { run: cloudGeneratePage, atQuit: "awaited" },
  localGeneratePage: { run: localGeneratePage, atQuit: "awaited" },
} as const;

export type AiMethod = keyof typeof ROWS;

export const AI_METHODS: { readonly [Method in AiMethod]: Row<Method> } = ROWS;
