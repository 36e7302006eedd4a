/** Finds messages that ask for a web page of the person's own. */
import { quickActionToken } from "../quick-actions.ts";

export interface SiteDraftIntent {
  readonly kind: "local";
  /** What the person wants the page to be. Empty if they have only picked the kind of work. */
  readonly prompt: string;
}

const QUICK_ACTION = quickActionToken("智能网页");

export function detectSiteQuickAction(message: string): SiteDraftIntent | undefined {
  if (!message.includes(QUICK_ACTION)) return undefined;
  const prompt = message
    .replace(QUICK_ACTION, "")
    .trim()
    .replace(/^本地站点：\s*/, "");
  return { kind: "local", prompt: prompt.trim() };
}

const SKILL = "(?:workbench-builder|智能站点搭建|智能网页搭建|站点搭建)";
const CALL = "(?:使用|调用|用)";
const REFUSAL = "(?:不要|不用|别|禁止)";

const TOKEN = new RegExp(`\\[\\[skill:${SKILL}\\]\\]`);
const COMMAND = /^\/workbench-builder(?:\s+|$)/;
const PHRASE = new RegExp(`${CALL}\\s*\`?${SKILL}\`?\\s*(?:技能)?`);

/** Quotations and code, in which a mention of the skill doesn't call it. */
const ASIDE = /```[\s\S]*?```|^\s*>.*$|“[^”]*”|"[^"]*"/gm;
const ASKS_ABOUT_IT = /^\s*请?\s*(?:解释|介绍|说明|分析|检查|核对|不要|不用|别|禁止|可以|能否|是否|怎么|如何|为什么)/;
const REFUSES_IT = new RegExp(`${REFUSAL}\\s*${CALL}\\s*${SKILL}`);
const WANTS_NO_PAGE = new RegExp(
  `^$|^[只仅](?:读|解释|介绍|说明|分析|检查|核对)|^${REFUSAL}|是什么|怎么用|如何使用|是什么意思`,
);

export function detectSiteBuilderIntent(message: string): SiteDraftIntent | undefined {
  const text = message.trim();
  const screened = text.replace(ASIDE, "");
  if (![TOKEN, COMMAND, PHRASE].some((form) => form.test(screened))) return undefined;
  if (ASKS_ABOUT_IT.test(screened) || REFUSES_IT.test(text)) return undefined;
  const prompt = [TOKEN, COMMAND, PHRASE]
    .reduce((rest, form) => rest.replace(form, ""), text)
    .replace(/^\s*请[，,\s]*/, "")
    .replace(/^[，,：:\s]+|[，,\s]+$/g, "");
  return WANTS_NO_PAGE.test(prompt) ? undefined : { kind: "local", prompt };
}
