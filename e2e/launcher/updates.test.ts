import { cpSync, existsSync, mkdirSync, symlinkSync } from "node:fs";
import { expect, test } from "vitest";
import { answerDialog, nextEditor, startLauncher } from "../driver/index.ts";
import { deckSaying, homeWithoutAutosave, setText, textInFile } from "../slides-host/behind-the-page.ts";
import { addScripts, installInto } from "./installation.ts";
import { CAN_LIST_PROCESSES, processesOf } from "./processes.ts";

const SERVICE = { NODE_OPTIONS: `--import=${new URL("update-service.mjs", import.meta.url)}` };
const REQUEST = { taskId: "version-99.0", handoffToken: "t".repeat(43) };

test.runIf(CAN_LIST_PROCESSES)(
  "an update saves the open deck, installs after the exit, and tells at the next start how that ended",
  async () => {
    const home = homeWithoutAutosave();
    installInto(home);
    addScripts(home);
    cpSync(new URL("update-executor.mjs", import.meta.url), home.path("copy/scripts/update-executor.mjs"));
    mkdirSync(home.path("copy/tools/node/bin"), { recursive: true });
    symlinkSync(process.execPath, home.path("copy/tools/node/bin/node"));
    home.write("setup.exe", "");

    const path = home.write("deck.pptx", deckSaying("Original"));
    const env = { ...SERVICE, QUORVEL_PPTX_SURFACE_MODE: "native-window" };
    const app = await startLauncher(home, { args: [path], env });
    await setText(await nextEditor(app.program, path), "Unsaved");
    const install = () => app.invoke({ channel: "update.install", payload: REQUEST });

    const refused = install();
    await app.window.getByText("不能放弃 Recovery 中的内容").waitFor();
    expect(await install()).toMatchObject({ code: "LIFECYCLE_CONFLICT" });
    await answerDialog(app.window, "取消");
    expect(await refused).toMatchObject({ code: "SHUTDOWN_CANCELLED" });

    void install().catch(() => {});
    await answerDialog(app.window, "全部保存");
    expect([await app.program.exited, textInFile(path)]).toEqual([0, "Unsaved"]);
    await expect.poll(() => processesOf(home)).toEqual([]);

    const record = home.path("AppData/Local/Quorvel/updates/last-attempt.json");
    expect(existsSync(record)).toBe(true);
    const next = await startLauncher(home);
    await next.window.getByText("上次版本更新未完成（安装程序未成功完成），可稍后重试更新。").waitFor();
    expect(existsSync(record)).toBe(false);
    await answerDialog(next.window, "确定");
  },
);
