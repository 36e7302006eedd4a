import type { AiPresetRequest, PptxTranslationRequest } from "../../../pptx-runtime/contract/index.ts";
import { defineMessages } from "../../ui-kit/index.ts";

export type TranslationScope = PptxTranslationRequest["scope"];

/** The languages by the codes that are sent, in the menu's order. */
export const LANGUAGE_NAMES = defineMessages({
  en: ["英语", "English"],
  "zh-CN": ["简体中文", "Simplified Chinese"],
  "zh-TW": ["繁体中文", "Traditional Chinese"],
  ja: ["日语", "Japanese"],
  ko: ["韩语", "Korean"],
  fr: ["法语", "French"],
  de: ["德语", "German"],
  es: ["西班牙语", "Spanish"],
});

const t = defineMessages({
  ribbonTranslatePrompt: [
    "把当前页的所有文本翻译成{lang}：用工具直接替换原文，保持版式和配色。",
    "Translate all text on the current slide into {lang}: replace the original with tools, keeping the layout and colors.",
  ],
});

function instruction(scope: TranslationScope, pageLanguage: string, lang: string, n: number): string {
  if (scope === "current") return t.ribbonTranslatePrompt({ lang });
  const isDeck = scope === "deck";
  if (pageLanguage === "zh") {
    return `${isDeck ? "把整本文稿所有页面的文本" : `把选中的 ${n} 页的所有文本`}翻译成${lang}：用工具直接替换原文，保持版式和配色。`;
  }
  if (pageLanguage === "zh-TW") {
    return `${isDeck ? "把整份簡報所有頁面的文字" : `把選取的 ${n} 頁的所有文字`}翻譯成${lang}：用工具直接取代原文，保持版面和配色。`;
  }
  const slides = isDeck ? "every slide in the presentation" : `the ${n} selected slides`;
  return `Translate all text on ${slides} into ${lang}: replace the original with tools, keeping the layout and colors.`;
}

interface Place {
  /** The ids of all slides, in order. */
  readonly slideIds: readonly string[];
  readonly current: number;
  readonly selected: readonly number[];
  readonly pageLanguage: string;
}

export function translationRequest(
  scope: TranslationScope,
  target: { readonly code: string; readonly name: string },
  { slideIds: all, current, selected, pageLanguage }: Place,
): AiPresetRequest {
  const indices = { current: [current], selected, deck: [...all.keys()] }[scope];
  const slideIds = indices.flatMap((index) => all[index] ?? []);
  return {
    requestId: crypto.randomUUID(),
    slideIndex: current,
    prompt: instruction(scope, pageLanguage, target.name, slideIds.length),
    translation: { scope, targetLanguage: target.code, slideIds },
  };
}
