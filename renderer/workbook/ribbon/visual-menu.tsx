/** The context menu of an object. */
import { CommandProvider, defineMessages, MenuAt, type MenuEntry } from "../../ui-kit/index.ts";
import { onSelectedVisual, openShapeDialog, visualStore } from "../visuals/index.ts";
import { controlFor, defineCommand } from "./command.ts";
import { copy, cut } from "./commands/clipboard.ts";
import { CHART_TYPES, editTitle, formatChart, removeVisual, selectData } from "./commands/visuals.tsx";
import { hasVisual, type RibbonState, ribbonStore } from "./state.ts";

const t = defineMessages({
  remove: ["删除", "Delete"],
  editShape: ["编辑文字和填充…", "Edit text and fill…"],
  selectData: ["选择数据…", "Select data…"],
  changeType: ["更改图表类型", "Change type"],
  editTitle: ["编辑标题…", "Edit title…"],
  format: ["设置图表格式…", "Format chart…"],
});

type Entries = readonly MenuEntry<RibbonState>[];

const editVisual = defineCommand("visual-edit", {
  enabled: hasVisual,
  label: t.editShape,
  icon: "edit",
  run: onSelectedVisual((visual) => openShapeDialog(visual)),
});

function entriesFor(kind: "chart" | "image" | "shape"): Entries {
  const remove = controlFor(removeVisual, { label: t.remove, icon: "delete" });
  const clipboard = [cut, copy, "separator"] as const;
  if (kind === "image") return [...clipboard, remove];
  if (kind === "shape") return [...clipboard, editVisual, "separator", remove];
  return [
    ...clipboard,
    controlFor(selectData, { label: t.selectData, icon: "data" }),
    {
      kind: "submenu",
      label: t.changeType,
      icon: "chart",
      items: CHART_TYPES,
    },
    controlFor(editTitle, { label: t.editTitle, icon: "edit" }),
    controlFor(formatChart, { label: t.format, icon: "settings" }),
    "separator",
    remove,
  ];
}

export function VisualMenu() {
  const menuAt = visualStore((state) => state.menuAt);
  const kind = ribbonStore.getState().selectedVisual?.kind;
  if (!menuAt || !kind) return null;
  return (
    <CommandProvider source={ribbonStore} commands={[]}>
      <MenuAt point={menuAt} items={entriesFor(kind)} onClose={() => visualStore.setState({ menuAt: undefined })} />
    </CommandProvider>
  );
}
