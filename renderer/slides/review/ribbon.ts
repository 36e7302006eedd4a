import { defineMessages, type RibbonTab } from "../../ui-kit/index.ts";
import { type EditorCommand, type EditorState, runtime } from "../editor/index.ts";
import { ON_SLIDES } from "../whole-slides/index.ts";
import { newComment, showComments } from "./comments.tsx";
import { lacksConversation, sendToConversation } from "./conversation.ts";
import { refineRegion } from "./region/region-edit.tsx";
import { TranslatePopup } from "./translate.tsx";

const t = defineMessages({
  review: ["审阅", "Review"],
  comments: ["批注", "Comments"],
  ai: ["AI 审阅", "AI Review"],
  translate: ["翻译", "Translate"],
  factCheck: ["事实核查", "Fact Check"],
  factCheckRequest: [
    "请核查当前演示文稿中的事实和数据，不要修改文稿。",
    "Check the facts and figures in this presentation, and change nothing.",
  ],
  factCheckNote: [
    "请会话中的专家核对文稿里的事实和数据。",
    "Asks the conversation's experts to check the facts and figures.",
  ],
});

const factCheck: EditorCommand = {
  id: "review.factCheck",
  label: t.factCheck,
  description: t.factCheckNote,
  icon: "shield",
  ...ON_SLIDES,
  run: () => sendToConversation(t.factCheckRequest(), () => runtime.requestFactCheck()),
};

export const REVIEW_TAB: RibbonTab<EditorState> = {
  id: "review",
  label: t.review,
  groups: [
    {
      id: "aiReview",
      label: t.ai,
      icon: "ai",
      hidden: lacksConversation,
      items: [
        { kind: "menu", label: t.translate, icon: "translate", ...ON_SLIDES, popup: TranslatePopup },
        factCheck,
        refineRegion,
      ],
    },
    { id: "comments", label: t.comments, icon: "comments", items: [newComment, showComments] },
  ],
};
