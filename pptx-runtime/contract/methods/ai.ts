/** The methods of the AI panel that the main process handles: models, tools, generated pages and style templates. */
import { z } from "zod";
import { MIB } from "../../../shared/index.ts";
import {
  agentMessage,
  agentToolDef,
  aiSettings,
  args,
  between,
  boundedString,
  emptyArgs,
  failureText,
  flag,
  hugeText,
  jsonValue,
  label,
  list,
  longText,
  map,
  nonNegative,
  positive,
  record,
  shortText,
  url,
  voidResult,
} from "../../records/index.ts";
import { operationResult } from "../results.ts";
import { onPlatform } from "./entry.ts";

const error = failureText.optional();
const email = boundedString(320).optional();
const prompt = boundedString(4 * MIB);
const line = boundedString(4096);
const pageSide = positive.max(100_000).optional();

/** A query, and the maximum number of results. */
const search = z.union([args(longText), args(longText, z.int().min(1).max(100).optional())]);

const templateName = boundedString(255);
const styleSkill = boundedString(2 * MIB);
const styleOrigin = { topic: line, createdAt: boundedString(128) };
const style = record({ ...styleOrigin, styleSkill });

/** A generated page. `landGeneratedPages` inserts it by its marker. */
const generatedPage = { ...operationResult.shape, marker: line.optional() };

const streamRequest = record({
  requestId: label,
  settings: aiSettings,
  system: hugeText,
  messages: list(agentMessage),
  tools: list(agentToolDef).optional(),
  maxTokens: z.int().min(1).max(10_000_000).optional(),
});

const runFailure = record({
  kind: z.enum(["error", "stopped"]),
  instruction: hugeText,
  streamed: hugeText,
  error,
  tools: list(label).optional(),
  durationMs: between(0, 31_536_000_000).optional(),
});

const foundImage = record({
  title: longText,
  imageUrl: url,
  sourceUrl: url,
  source: label,
  width: nonNegative.optional(),
  height: nonNegative.optional(),
});

const imageRequest = record({
  prompt,
  model: label.optional(),
  referenceImageUrls: list(url, 1000).optional(),
  aspectRatio: boundedString(128).optional(),
  imageSize: boundedString(128).optional(),
});

const pageBrief = record({
  brief: boundedString(2 * MIB),
  title: boundedString().optional(),
  styleSkill: styleSkill.optional(),
  deckContext: map(jsonValue, 10_000).optional(),
  images: list(record({ url, caption: boundedString().optional() }), 1000).optional(),
  width: pageSide,
  height: pageSide,
});

export const AI = {
  getAiSettings: onPlatform(emptyArgs, aiSettings),
  setAiSettings: onPlatform(args(aiSettings), voidResult),
  /** Sends a request to a model. The answer consists of `onAiStream` events with the request's id. */
  aiStream: onPlatform(args(streamRequest), voidResult),
  aiStreamCancel: onPlatform(args(shortText), voidResult),
  aiLogRunFailure: onPlatform(args(runFailure), voidResult),

  /** Returns the state of the account. With the flag, this includes the email address. */
  aiBrwStatus: onPlatform(z.union([emptyArgs, args(flag.optional())]), record({ loggedIn: flag, email })),
  aiBrwLogin: onPlatform(emptyArgs, voidResult),
  brwStatus: onPlatform(emptyArgs, record({ available: flag, email })),

  webSearch: onPlatform(
    search,
    record({
      results: list(record({ title: longText, url, snippet: longText }), 100),
      answer: prompt.optional(),
      method: shortText,
      error,
    }),
  ),
  imageSearch: onPlatform(search, record({ images: list(foundImage, 100), method: shortText, error })),
  generateImage: onPlatform(args(imageRequest), record({ url: url.optional(), error })),
  analyzeMedia: onPlatform(
    args(record({ mediaUrls: list(url, 1000).min(1), requirements: prompt })),
    record({ text: hugeText.optional(), error }),
  ),

  cloudGenStatus: onPlatform(emptyArgs, record({ enabled: flag })),
  cloudGeneratePage: onPlatform(args(pageBrief), record(generatedPage)),
  localGeneratePage: onPlatform(
    args(record({ specJson: hugeText })),
    record({
      ...generatedPage,
      imageFailures: list(url, 10_000).optional(),
      warnings: list(longText, 10_000).optional(),
    }),
  ),

  saveStyleSidecar: onPlatform(args(style), record({ ok: flag })),
  saveStyleTemplate: onPlatform(args(templateName, style), operationResult),
  listStyleTemplates: onPlatform(emptyArgs, list(record({ name: templateName, ...styleOrigin }), 1000)),
  loadStyleTemplate: onPlatform(
    args(templateName),
    record({ ok: flag, styleSkill: styleSkill.optional(), topic: line.optional(), error: line.optional() }),
  ),
};
