import { INSPIRATION_CATEGORIES } from "../../../shared/conversation/index.ts";
import { t } from "./texts.ts";

/** The first stands for all. */
export function categoryTabs() {
  return [{ value: "", label: t.all() }, ...INSPIRATION_CATEGORIES.map((value) => ({ value, label: value }))];
}
