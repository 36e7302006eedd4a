import type { MenuEntry, RibbonGroup } from "../../../ui-kit/index.ts";
import { hasSelection, sends } from "../send.ts";
import type { RibbonState } from "../state.ts";
import { t } from "./messages.ts";

export const autoSum = sends("autofn:SUM", { label: t.autoSum, icon: "equation", keys: ["Mod+Shift+T"] });
export const AUTO_FUNCTIONS = [
  { ...autoSum, label: t.sum },
  sends("autofn:AVERAGE", { label: t.average }),
  sends("autofn:COUNT", { label: t.count }),
  sends("autofn:MAX", { label: t.max }),
  sends("autofn:MIN", { label: t.min }),
];

export const clearContents = sends("clear-contents", { label: t.clearContents, icon: "eraser" });
export const sortAsc = sends("sort-asc", { label: t.sortAsc, icon: "sortAscending" });
export const sortDesc = sends("sort-desc", { label: t.sortDesc, icon: "sortDescending" });
export const sortCustom = sends("sort-custom-open", { label: t.sortCustom, icon: "sort" });
export const filter = sends("filter-toggle", {
  label: t.filter,
  icon: "filter",
  keys: ["Mod+Shift+L"],
  checked: (state) => state.filtered,
});
const isFiltered = (state: RibbonState) => state.filtered;
export const filterClear = sends("filter-clear", { label: t.filterClear, icon: "filterClear", enabled: isFiltered });
export const filterReapply = sends("filter-reapply", { label: t.filterReapply, icon: "refresh", enabled: isFiltered });

const CLEAR_MENU: readonly MenuEntry<RibbonState>[] = [
  sends("clear-all", { label: t.clearAll }),
  sends("clear-formats", { label: t.clearFormats }),
  clearContents,
  "separator",
  sends("note-remove", { label: t.clearNote, enabled: (state) => state.hasNote }),
  sends("link-remove", { label: t.clearLink, enabled: (state) => Boolean(state.selectionFormat?.link) }),
];

export const EDITING_GROUP: RibbonGroup<RibbonState> = {
  id: "editing",
  label: t.editing,
  icon: "edit",
  items: [
    {
      kind: "stack",
      items: [
        { kind: "split", command: autoSum, items: AUTO_FUNCTIONS },
        {
          kind: "menu",
          label: t.fill,
          icon: "fillDown",
          enabled: hasSelection,
          items: [
            sends("fill-down", { label: t.fillDown, keys: ["Mod+D"] }),
            sends("fill-right", { label: t.fillRight, keys: ["Mod+R"] }),
            sends("fill-series-open", { label: t.series }),
          ],
        },
        { kind: "menu", label: t.clear, icon: "eraser", enabled: hasSelection, items: CLEAR_MENU },
      ],
    },
    {
      kind: "menu",
      label: t.sortFilter,
      icon: "sort",
      enabled: hasSelection,
      items: [sortAsc, sortDesc, sortCustom, "separator", filter, filterClear, filterReapply],
    },
    {
      kind: "menu",
      label: t.findSelect,
      icon: "search",
      enabled: hasSelection,
      items: [
        sends("find-open", { label: t.find, icon: "search", keys: ["Mod+F"] }),
        sends("replace-open", { label: t.replace, icon: "replace", keys: ["Mod+H"] }),
        "separator",
        sends("goto-open", { label: t.goTo, keys: ["Mod+G"] }),
        sends("select-all", { label: t.selectAll, keys: ["Mod+A"] }),
      ],
    },
  ],
};
