import type { RibbonTab } from "../../../ui-kit/index.ts";
import { hasFile, hasSelection, sends } from "../send.ts";
import type { RibbonState } from "../state.ts";
import { filter, filterClear, filterReapply, sortAsc, sortCustom, sortDesc } from "./editing-group.ts";
import { t } from "./messages.ts";
import { refreshAll } from "./pivot-tab.ts";

export const DATA_TAB: RibbonTab<RibbonState> = {
  id: "data",
  label: t.data,
  groups: [
    {
      id: "get-data",
      label: t.getData,
      icon: "import",
      items: [sends("import-csv", { label: t.importCsv, icon: "import" }), refreshAll],
    },
    {
      id: "sort-filter",
      label: t.sortFilter,
      icon: "sort",
      items: [
        { kind: "stack", items: [sortAsc, sortDesc, sortCustom] },
        filter,
        { kind: "stack", items: [filterClear, filterReapply] },
      ],
    },
    {
      id: "data-tools",
      label: t.dataTools,
      icon: "data",
      items: [
        sends("text-to-columns-open", { label: t.textToColumns, icon: "columns" }),
        sends("remove-duplicates-open", { label: t.removeDuplicates, icon: "duplicateRows" }),
        {
          kind: "menu",
          label: t.validation,
          icon: "validation",
          enabled: hasSelection,
          items: [
            sends("validation-open", { label: t.validationSet }),
            sends("validation-manage", { label: t.validationManage }),
            sends("validation-clear", { label: t.validationClear }),
          ],
        },
        sends("consolidate-open", { label: t.consolidate, icon: "consolidate" }),
        {
          kind: "stack",
          items: [
            sends("subtotal-open", {
              label: t.subtotal,
              description: t.subtotalNote,
              icon: "tableRows",
              enabled: (state) => hasFile(state) && hasSelection(state),
              whyUnavailable: t.needsFile,
            }),
            {
              kind: "menu",
              label: t.outline,
              icon: "table",
              enabled: (state) => hasFile(state) && hasSelection(state),
              items: [
                sends("outline-group", { label: t.group, keys: ["Alt+Shift+ArrowRight"] }),
                sends("outline-ungroup", { label: t.ungroup, keys: ["Alt+Shift+ArrowLeft"] }),
                "separator",
                sends("subtotal-details:hide", { label: t.hideDetail }),
                sends("subtotal-details:show", { label: t.showDetail }),
              ],
            },
            sends("goal-seek-open", {
              label: t.goalSeek,
              description: t.goalSeekNote,
              icon: "calculator",
              enabled: (state) => hasFile(state) && hasSelection(state),
              whyUnavailable: t.needsFile,
            }),
          ],
        },
      ],
    },
  ],
};
