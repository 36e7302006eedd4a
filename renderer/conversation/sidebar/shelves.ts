/**
 * Links to the archive and the trash. They are offered above the list of threads and in the user's menu, since people
 * look for them in both places.
 */
import type { MenuEntry } from "../../ui-kit/index.ts";
import { navigateTo, PATHS } from "../base/index.ts";
import { t } from "./texts.ts";

export const SHELVES: readonly MenuEntry<unknown>[] = [
  { id: "go.archive", label: t.archive, icon: "archive", run: () => navigateTo(PATHS.archive) },
  { id: "go.trash", label: t.trash, icon: "delete", run: () => navigateTo(PATHS.trash) },
];
