import type { RibbonGroup } from "../../../ui-kit/index.ts";
import { sends } from "../send.ts";
import type { RibbonState } from "../state.ts";
import { NumberFormatSelect } from "./font-boxes.tsx";
import { t } from "./messages.ts";

export const NUMBER_GROUP: RibbonGroup<RibbonState> = {
  id: "number",
  label: t.number,
  icon: "number",
  items: [
    {
      kind: "rows",
      rows: [
        [{ kind: "custom", component: NumberFormatSelect }],
        [
          sends("format:Currency", { label: t.currency, icon: "currency" }),
          sends("format:0%", { label: t.percent, icon: "percent" }),
          sends("format:#,##0.00", { label: t.comma, icon: "thousands" }),
          "separator",
          sends("decimals-more", { label: t.decimalsMore, icon: "decimalsMore" }),
          sends("decimals-less", { label: t.decimalsLess, icon: "decimalsLess" }),
        ],
      ],
    },
  ],
};
