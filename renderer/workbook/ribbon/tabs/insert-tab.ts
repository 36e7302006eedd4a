import type { RibbonTab } from "../../../ui-kit/index.ts";
import { hasFile, sends } from "../send.ts";
import type { RibbonState } from "../state.ts";
import { t } from "./messages.ts";

export const link = sends("link-open", {
  label: t.link,
  icon: "link",
  keys: ["Mod+K"],
  enabled: (state) => hasFile(state) && state.activeCell !== "",
  whyUnavailable: t.needsFile,
});
export const followLink = sends("link-follow", {
  label: t.followLink,
  icon: "externalLink",
  hidden: (state) => !state.selectionFormat?.link,
});
export const editNote = sends("note-edit", {
  label: (state) => (state.hasNote ? t.editNote() : t.newNote()),
  icon: "newComment",
  keys: ["Shift+F2"],
});

/** Charts, pictures, shapes and pivot tables bring their own groups; they stand before these. */
export const INSERT_TAB: RibbonTab<RibbonState> = {
  id: "insert",
  label: t.insert,
  groups: [
    { id: "links", label: t.links, icon: "link", items: [link] },
    { id: "notes", label: t.notes, icon: "comment", items: [editNote] },
    {
      id: "symbols",
      label: t.symbols,
      icon: "symbol",
      items: [sends("symbol-open", { label: t.symbol, icon: "symbol" })],
    },
  ],
};
