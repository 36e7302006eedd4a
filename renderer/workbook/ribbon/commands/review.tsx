import { defineMessages, type RibbonTab } from "../../../ui-kit/index.ts";
import type { ViewCommandContext } from "../../view/index.ts";
import { defineCommand } from "../command.ts";
import { type RibbonState, WITH_FILE } from "../state.ts";
import { NOTES_GROUP } from "./notes.ts";
import { PROTECTION_GROUP } from "./protection.tsx";

const t = defineMessages({
  review: ["审阅", "Review"],
  aiReview: ["AI 审阅", "AI Review"],
  factCheck: ["事实核查", "Fact Check"],
  factCheckNote: [
    "请会话中的专家核对工作簿里的事实和数据。",
    "Asks the conversation's experts to check the facts and figures.",
  ],
  factCheckSending: ["正在发送到会话…", "Sending it to the conversation…"],
  factCheckSent: ["已请会话中的专家核查。", "The conversation's experts are checking it."],
  factCheckFailed: ["暂时无法发起核查", "The check can't be asked for just now."],
});

/** Asks the conversation beside the workbook. Its experts answer there. */
async function requestFactCheck({ setMessage }: ViewCommandContext): Promise<void> {
  setMessage(t.factCheckSending());
  const { ok, error } = await window.workbookHost.requestFactCheck();
  setMessage(ok ? t.factCheckSent() : (error ?? t.factCheckFailed()));
}

export const REVIEW_TAB: RibbonTab<RibbonState> = {
  id: "review",
  label: t.review,
  groups: [
    {
      id: "aiReview",
      label: t.aiReview,
      icon: "ai",
      items: [
        defineCommand("fact-check", {
          ...WITH_FILE,
          label: t.factCheck,
          description: t.factCheckNote,
          icon: "shield",
          run: requestFactCheck,
        }),
      ],
    },
    NOTES_GROUP,
    PROTECTION_GROUP,
  ],
};
