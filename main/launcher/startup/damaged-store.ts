import { rm } from "node:fs/promises";
import { join } from "node:path";
import { readJson } from "@quorvel/service-host/small-files";
import { STORE_NOTICE_FILE, storeNoticeSchema } from "../../../shared/desktop/index.ts";
import { resolveLumaroUserDataRoot } from "../../base/index.ts";
import { tryOrLog } from "../log.ts";
import type { Launcher } from "../state.ts";

/** Tells the person once that the conversations' database was damaged, and what was done about it. */
export function reportDamagedStore({ app, mainWindow }: Launcher): Promise<void> {
  return tryOrLog("report of the damaged store", async () => {
    const path = join(resolveLumaroUserDataRoot(), "backend", STORE_NOTICE_FILE);
    const { data: notice } = storeNoticeSchema.safeParse(await readJson(path));
    if (!notice) return;
    const { threads, putAside } = notice;
    const read = threads > 0 ? `其中 ${threads} 个对话仍能读取，已经恢复。` : "其中没有能读取的对话。";
    const box = {
      type: "warning",
      title: "对话数据已损坏",
      message: "保存对话的数据库已损坏，程序已重新建立了一个。",
      detail: `${read}原来的数据库保留在：${putAside}`,
      buttons: ["确定"],
    } as const;
    await app.dialogs.showMessageBox(box, mainWindow.getMainWindow());
    await rm(path);
  });
}
