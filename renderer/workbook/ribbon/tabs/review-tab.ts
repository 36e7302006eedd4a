import type { RibbonTab } from "../../../ui-kit/index.ts";
import { hasFile, sends } from "../send.ts";
import type { RibbonState } from "../state.ts";
import { editNote } from "./insert-tab.ts";
import { t } from "./messages.ts";

const WITH_FILE = { enabled: hasFile, whyUnavailable: t.needsFile };

export const REVIEW_TAB: RibbonTab<RibbonState> = {
  id: "review",
  label: t.review,
  groups: [
    {
      id: "aiReview",
      label: t.aiReview,
      icon: "ai",
      items: [sends("fact-check", { ...WITH_FILE, label: t.factCheck, description: t.factCheckNote, icon: "shield" })],
    },
    {
      id: "notes",
      label: t.notes,
      icon: "comment",
      items: [
        editNote,
        {
          kind: "stack",
          items: [
            sends("note-remove", { label: t.deleteNote, icon: "delete", enabled: (state) => state.hasNote }),
            sends("note-previous", { label: t.previousNote, icon: "arrowUp" }),
            sends("note-next", { label: t.nextNote, icon: "arrowDown" }),
          ],
        },
      ],
    },
    {
      id: "protection",
      label: t.protection,
      icon: "lock",
      items: [
        sends("protect-sheet", {
          ...WITH_FILE,
          label: (state) => (state.sheetProtected ? t.unprotectSheet() : t.protectSheet()),
          icon: "lock",
        }),
        sends("protect-workbook", { ...WITH_FILE, label: t.protectWorkbook, icon: "shield" }),
        sends("allow-edit-ranges-open", { ...WITH_FILE, label: t.allowEdit, icon: "unlock" }),
      ],
    },
  ],
};
