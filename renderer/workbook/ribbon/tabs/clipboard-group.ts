import type { RibbonGroup } from "../../../ui-kit/index.ts";
import { sends } from "../send.ts";
import type { RibbonState } from "../state.ts";
import { t } from "./messages.ts";

export const paste = sends("paste", { label: t.paste, icon: "paste" });
export const cut = sends("cut", { label: t.cut, icon: "cut" });
export const copy = sends("copy", { label: t.copy, icon: "copy" });
export const PASTE_SPECIAL = [
  sends("paste:values", { label: t.pasteValues }),
  sends("paste:formulas", { label: t.pasteFormulas }),
  sends("paste:formats", { label: t.pasteFormats }),
  sends("paste:no-borders", { label: t.pasteNoBorders }),
  sends("paste:widths", { label: t.pasteWidths }),
];

export const CLIPBOARD_GROUP: RibbonGroup<RibbonState> = {
  id: "clipboard",
  label: t.clipboard,
  icon: "paste",
  items: [
    { kind: "split", command: paste, items: [paste, "separator", ...PASTE_SPECIAL] },
    {
      kind: "stack",
      items: [
        cut,
        copy,
        sends("format-painter", {
          label: t.formatPainter,
          description: t.formatPainterNote,
          icon: "formatPainter",
          checked: (state) => state.painting,
        }),
      ],
    },
  ],
};
