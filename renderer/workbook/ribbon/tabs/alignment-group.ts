import type { RibbonGroup } from "../../../ui-kit/index.ts";
import { ROTATIONS } from "../../panels/index.ts";
import { sends } from "../send.ts";
import type { RibbonState, WorkbookCommand } from "../state.ts";
import { t } from "./messages.ts";

type Horizontal = "left" | "center" | "right";

function align(name: Horizontal, label: () => string, icon: WorkbookCommand["icon"]): WorkbookCommand {
  return sends(`align:${name}`, {
    label,
    icon,
    checked: (state) => state.selectionFormat?.horizontalAlignment === name,
  });
}

function valign(
  name: "top" | "center" | "bottom",
  label: () => string,
  icon: WorkbookCommand["icon"],
): WorkbookCommand {
  return sends(`valign:${name}`, {
    label,
    icon,
    checked: (state) => state.selectionFormat?.verticalAlignment === name,
  });
}

const mergeCenter = sends("merge-center", { label: t.mergeCenter, icon: "mergeCells" });
const unmerge = sends("unmerge", { label: t.unmerge, icon: "splitCells", enabled: (state) => state.merged });

export const ALIGNMENT_GROUP: RibbonGroup<RibbonState> = {
  id: "alignment",
  label: t.alignment,
  icon: "alignLeft",
  items: [
    {
      kind: "rows",
      rows: [
        [
          valign("top", t.alignTop, "anchorTop"),
          valign("center", t.alignMiddle, "anchorMiddle"),
          valign("bottom", t.alignBottom, "anchorBottom"),
          "separator",
          {
            kind: "menu",
            label: t.rotation,
            icon: "textDirection",
            enabled: (state) => state.activeCell !== "",
            items: ROTATIONS.map(({ value, label }) =>
              sends(`rotate:${value}`, {
                label,
                checked: (state) => String(state.selectionFormat?.textRotation ?? 0) === value,
              }),
            ),
          },
        ],
        [
          align("left", t.alignLeft, "alignLeft"),
          align("center", t.alignCenter, "alignCenter"),
          align("right", t.alignRight, "alignRight"),
          "separator",
          sends("indent-less", { label: t.indentLess, icon: "outdent" }),
          sends("indent-more", { label: t.indentMore, icon: "indent" }),
        ],
      ],
    },
    {
      kind: "stack",
      items: [
        sends("wrap", { label: t.wrap, icon: "wrapText", checked: (state) => state.selectionFormat?.wrap === true }),
        {
          kind: "split",
          command: mergeCenter,
          items: [
            mergeCenter,
            sends("merge-across", { label: t.mergeAcross }),
            sends("merge", { label: t.mergeCells }),
            unmerge,
          ],
        },
      ],
    },
  ],
};
