import { defineMessages, type RibbonGroup } from "../../../ui-kit/index.ts";
import { GoToDialog, goToReference, listDefinedNames } from "../../panels/index.ts";
import { gridCommand } from "../../view/index.ts";
import { controlFor, defineCommand } from "../command.ts";
import { hasSelection, hasWorkbook, type RibbonState } from "../state.ts";
import { AUTO_FUNCTIONS, autoSum } from "./auto-function.ts";
import { fillMenu } from "./contents.tsx";
import { removeLink } from "./links.tsx";
import { removeNote } from "./notes.ts";
import { sortMenu } from "./sort-filter.ts";

const t = defineMessages({
  editing: ["编辑", "Editing"],
  clear: ["清除", "Clear"],
  clearAll: ["全部清除", "Clear All"],
  clearFormats: ["清除格式", "Clear Formats"],
  clearContents: ["清除内容", "Clear Contents"],
  clearNote: ["清除批注", "Clear Note"],
  findSelect: ["查找和选择", "Find & Select"],
  find: ["查找…", "Find…"],
  replace: ["替换…", "Replace…"],
  goTo: ["定位…", "Go To…"],
  selectAll: ["全选", "Select All"],
});

export const clearContents = defineCommand("clear-contents", {
  label: t.clearContents,
  icon: "eraser",
  run: gridCommand("sheet.command.clear-selection-content"),
});

export const EDITING_GROUP: RibbonGroup<RibbonState> = {
  id: "editing",
  label: t.editing,
  icon: "edit",
  items: [
    {
      kind: "stack",
      items: [
        { kind: "split", command: autoSum, items: AUTO_FUNCTIONS },
        fillMenu,
        {
          kind: "menu",
          label: t.clear,
          icon: "eraser",
          enabled: hasSelection,
          items: [
            defineCommand("clear-all", {
              label: t.clearAll,
              run: gridCommand("sheet.command.clear-selection-all"),
            }),
            defineCommand("clear-formats", {
              label: t.clearFormats,
              run: gridCommand("sheet.command.clear-selection-format"),
            }),
            clearContents,
            "separator",
            controlFor(removeNote, { label: t.clearNote, enabled: removeNote.enabled }),
            removeLink,
          ],
        },
      ],
    },
    sortMenu,
    {
      kind: "menu",
      label: t.findSelect,
      icon: "search",
      enabled: hasSelection,
      items: [
        defineCommand("find-open", {
          label: t.find,
          icon: "search",
          keys: ["Mod+F"],
          enabled: hasWorkbook,
          run: gridCommand("ui.operation.open-find-dialog"),
        }),
        defineCommand("replace-open", {
          label: t.replace,
          icon: "replace",
          keys: ["Mod+H"],
          enabled: hasWorkbook,
          run: gridCommand("ui.operation.open-replace-dialog"),
        }),
        "separator",
        defineCommand("goto-open", {
          label: t.goTo,
          keys: ["Mod+G"],
          enabled: hasWorkbook,
          gridKeys: ["Mod+KeyG", "F5"],
          opens: ({ host, onClose }) => (
            <GoToDialog
              names={listDefinedNames(host.commandContext()).names}
              onGoTo={(reference) => goToReference(host.commandContext(), reference)}
              onClose={onClose}
            />
          ),
        }),
        defineCommand("select-all", {
          label: t.selectAll,
          keys: ["Mod+A"],
          enabled: hasWorkbook,
          run: gridCommand("sheet.command.select-all"),
        }),
      ],
    },
  ],
};
