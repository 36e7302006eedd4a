import type { RibbonGroup } from "../../../ui-kit/index.ts";
import { canEditSlide, type EditorCommand, type EditorState } from "../../editor/index.ts";
import { t as general } from "../texts.ts";
import { replaceFonts } from "./replace-fonts.tsx";
import { search } from "./search.ts";
import { t } from "./texts.ts";

function opening(mode: "find" | "replace", key: string): EditorCommand {
  return {
    id: `text.${mode}`,
    label: t[mode],
    icon: mode === "find" ? "search" : "replace",
    keys: [key],
    enabled: canEditSlide,
    whyUnavailable: general.notInMaster,
    run: () => search.setState(({ requests }) => ({ mode, requests: requests + 1 })),
  };
}

export const EDITING_GROUP: RibbonGroup<EditorState> = {
  id: "editing",
  label: t.editing,
  icon: "search",
  items: [{ kind: "stack", items: [opening("find", "Mod+F"), opening("replace", "Mod+H"), replaceFonts] }],
};
