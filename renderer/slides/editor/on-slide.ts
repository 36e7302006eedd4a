import { defineMessages } from "../../ui-kit/index.ts";
import { canEditSlide } from "./selection.ts";
import type { EditorState } from "./store.ts";

const t = defineMessages({
  notInMaster: ["母版视图中不可用", "Not available in the master view"],
  noSlide: ["请先新建一张幻灯片", "Add a slide first"],
});

/** The availability of a command that needs a slide of the deck on the stage. */
export const ON_SLIDE = {
  enabled: canEditSlide,
  whyUnavailable: (state: EditorState) => (state.master ? t.notInMaster() : t.noSlide()),
};
