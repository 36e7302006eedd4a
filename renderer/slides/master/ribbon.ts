import { defineMessages, type RibbonGroup, type RibbonTab } from "../../ui-kit/index.ts";
import { type EditorCommand, type EditorState, editor } from "../editor/index.ts";
import { toggleOutline } from "../outline/index.ts";
import { closeMasterView, enterMasterView, MASTER_TAB_ID } from "./master-view.ts";

const t = defineMessages({
  views: ["演示文稿视图", "Presentation Views"],
  normal: ["普通视图", "Normal"],
  master: ["幻灯片母版", "Slide Master"],
  masterNote: [
    "编辑母版和版式，改动会出现在所有使用它们的幻灯片上。",
    "Edits the masters and layouts, and so every slide that uses them.",
  ],
  tab: ["母版", "Master"],
  close: ["关闭", "Close"],
  closeView: ["关闭母版视图", "Close Master View"],
});

const normalView: EditorCommand = {
  id: "view.normal",
  label: t.normal,
  icon: "normalView",
  checked: (state) => !state.master && !state.showsOutline,
  run(state) {
    editor.setState({ showsOutline: false });
    return state.master && closeMasterView();
  },
};

const masterView: EditorCommand = {
  id: "view.master",
  label: t.master,
  description: t.masterNote,
  icon: "master",
  checked: (state) => state.master !== null,
  run: (state) => (state.master ? closeMasterView() : enterMasterView()),
};

export const VIEWS_GROUP: RibbonGroup<EditorState> = {
  id: "views",
  label: t.views,
  icon: "normalView",
  items: [normalView, toggleOutline, masterView],
};

export const MASTER_TAB: RibbonTab<EditorState> = {
  id: MASTER_TAB_ID,
  label: t.tab,
  when: (state) => state.master !== null,
  groups: [
    {
      id: "closeMaster",
      label: t.close,
      icon: "close",
      items: [{ id: "master.close", label: t.closeView, icon: "close", run: closeMasterView }],
    },
  ],
};
