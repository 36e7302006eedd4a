import type { RibbonTab } from "../../../ui-kit/index.ts";
import { hasFile, hasSelection, sends } from "../send.ts";
import type { RibbonState } from "../state.ts";
import { t } from "./messages.ts";

const unfreeze = sends("freeze-none", { label: t.unfreeze, enabled: (state) => state.frozen });

export const VIEW_TAB: RibbonTab<RibbonState> = {
  id: "view",
  label: t.view,
  groups: [
    {
      id: "show",
      label: t.show,
      icon: "eye",
      items: [
        {
          kind: "stack",
          items: [
            sends("toggle-formula-bar", {
              label: t.formulaBar,
              icon: "formula",
              checked: (state) => state.formulaBarVisible,
            }),
            sends("toggle-gridlines", { label: t.gridlines, icon: "grid", checked: (state) => state.showsGridlines }),
            sends("toggle-headings", {
              label: t.headings,
              icon: "tableRows",
              enabled: hasFile,
              whyUnavailable: t.needsFile,
              checked: (state) => state.showsHeadings,
            }),
          ],
        },
        {
          kind: "stack",
          items: [
            sends("toggle-cross-highlight", {
              label: t.crossHighlight,
              icon: "laser",
              checked: (state) => state.crossHighlight,
            }),
            sends("toggle-right-to-left", {
              label: t.rightToLeft,
              icon: "flipHorizontal",
              checked: (state) => state.rightToLeft,
            }),
          ],
        },
      ],
    },
    {
      id: "zoom",
      label: t.zoom,
      icon: "zoomIn",
      items: [
        sends("zoom-in", { label: t.zoomIn, icon: "zoomIn" }),
        sends("zoom-out", { label: t.zoomOut, icon: "zoomOut" }),
        sends("zoom:100", { label: t.zoomReset, icon: "fit" }),
      ],
    },
    {
      id: "window",
      label: t.window,
      icon: "freeze",
      items: [
        {
          kind: "menu",
          label: t.freeze,
          icon: "freeze",
          enabled: hasSelection,
          checked: (state) => state.frozen,
          items: [
            sends("freeze-panes", { label: t.freezeHere }),
            sends("freeze-top-row", { label: t.freezeTopRow }),
            sends("freeze-first-column", { label: t.freezeFirstColumn }),
            "separator",
            unfreeze,
          ],
        },
      ],
    },
  ],
};
