/** The menu on the right button over the sheets' tabs. The press itself has the grid show that sheet. */
import type { MenuEntry } from "../../ui-kit/index.ts";
import { gridTarget } from "../view/index.ts";
import { sends } from "./send.ts";
import type { RibbonState } from "./state.ts";
import { t } from "./tabs/messages.ts";

export function isSheetTab(target: EventTarget | null): boolean {
  return target instanceof Element && target.closest('[data-u-comp="slide-tab-item"]') !== null;
}

export function sheetMenu({ host }: RibbonState): readonly MenuEntry<RibbonState>[] {
  const sheets = (host && gridTarget(host.commandContext())?.workbook.getSheets()) ?? [];
  const hidden = sheets.filter((sheet) => sheet.isSheetHidden());
  const ifOthers = { enabled: () => sheets.length - hidden.length > 1, whyUnavailable: t.lastSheet };
  return [
    sends("insert-sheet", { label: t.insertSheet, icon: "add" }),
    sends("copy-sheet", { label: t.copySheet, icon: "copy" }),
    sends("rename-sheet", { label: t.renameSheet, icon: "edit" }),
    sends("delete-sheet", { label: t.deleteSheet, icon: "delete", ...ifOthers }),
    "separator",
    sends("tab-color-open", { label: t.tabColor, icon: "palette" }),
    sends("hide-sheet", { label: t.hideSheet, icon: "eyeOff", ...ifOthers }),
    {
      kind: "submenu",
      label: t.showSheet,
      icon: "eye",
      enabled: () => hidden.length > 0,
      items: hidden.map((sheet) => sends(`show-sheet:${sheet.getSheetId()}`, { label: sheet.getSheetName() })),
    },
  ];
}
