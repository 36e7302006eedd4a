/** The menu on the right button over an object. */
import { CommandProvider, MenuAt, type MenuEntry } from "../../ui-kit/index.ts";
import { EDITABLE_KINDS } from "../drawings/index.ts";
import { CHART_NAMES, menuTexts as t, visualStore } from "../visuals/index.ts";
import { sends } from "./send.ts";
import { type RibbonState, ribbonStore } from "./state.ts";

type Entries = readonly MenuEntry<RibbonState>[];

function entriesFor(kind: "chart" | "image" | "shape"): Entries {
  const remove = sends("visual-delete", { label: t.remove, icon: "delete" });
  if (kind === "image") return [remove];
  if (kind === "shape") return [sends("visual-edit", { label: t.editShape, icon: "edit" }), "separator", remove];
  return [
    sends("chart-select-data", { label: t.selectData, icon: "data" }),
    {
      kind: "submenu",
      label: t.changeType,
      icon: "chart",
      items: EDITABLE_KINDS.map((name) => sends(`chart-type:${name}`, { label: CHART_NAMES[name] })),
    },
    sends("chart-element-title", { label: t.editTitle, icon: "edit" }),
    sends("chart-format-pane", { label: t.format, icon: "settings" }),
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
