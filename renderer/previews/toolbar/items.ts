/** The items in the toolbar of a preview. */
import type { LocalFile } from "../../../shared/conversation/index.ts";
import { errorMessage } from "../../../shared/index.ts";
import { type IconName, toast } from "../../ui-kit/index.ts";
import type { PreviewHost } from "../host.ts";
import { t } from "../texts.ts";

export interface ToolbarItem {
  readonly id: string;
  readonly title: string;
  readonly icon: IconName;
  /** The item remains in the toolbar when there is only room for some, and the others move to the menu. */
  readonly pinned?: boolean;
  readonly disabled?: boolean;
  readonly onClick: () => unknown;
}

const ROW_MAX_ITEMS = 4;

export function splitToolbarItems(items: readonly ToolbarItem[]) {
  if (items.length <= ROW_MAX_ITEMS) return { inline: items, overflow: [] };
  const pinned = items.filter((item) => item.pinned);
  const inline = pinned.length > 0 ? pinned : items.slice(0, 1);
  return { inline, overflow: items.filter((item) => !inline.includes(item)) };
}

export function buildCopyToolbarItem({ copyText }: PreviewHost, text: string, what: string): ToolbarItem {
  async function onClick() {
    if (text && (await copyText(text))) {
      toast(t.copiedWhat({ what }), { tone: "success", title: t.copied(), duration: 2200 });
    } else toast(t.noClipboard(), { tone: "error", title: t.copyFailed(), duration: 3500 });
  }
  return { id: "copy", title: t.copy({ what }), icon: "copy", pinned: true, onClick };
}

export async function openLocalInDefaultApp(
  { call }: Pick<PreviewHost, "call">,
  { path, projectPath }: LocalFile,
): Promise<void> {
  try {
    await call("openLocal", { body: { path, projectPath } });
    toast(t.openedInApp(), { tone: "success", title: t.opened(), duration: 2200 });
  } catch (error) {
    toast(errorMessage(error) || t.requestFailed(), { tone: "error", title: t.openFailed(), duration: 3500 });
  }
}
