import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { DesktopApp } from "@quorvel/desktop";
import { expect, onTestFinished, test } from "vitest";
import { records, writeGeneration } from "../../../../pptx-runtime/persistence/testing/journal-records.ts";
import { versionOnDisk } from "../../../../pptx-runtime/persistence/testing/test-document.ts";
import { scratchFolder } from "../../../../pptx-runtime/testing/scratch.ts";
import { FontScale, Preferences } from "../../../base/index.ts";
import { PptxNativeHost } from "../index.ts";
import { targetVersionRequiresRecoveryPreparation } from "./downgrade.ts";

const OLDER = "2.2.9";

/**
 * A host without a browser, and with a saved and an unsaved generation. The person presses `button` and chooses `name`.
 */
async function hostWith({ button = "导出副本", name = "copy", whilePicking = async (_store: string) => {} } = {}) {
  const folder = scratchFolder();
  const app = new DesktopApp({ name: "test", userDataFolder: join(folder, "data") });
  const store = join(app.paths.userData, "pptx-recovery-v3");
  const receiptPath = join(app.paths.userData, "update-state", "downgrade-preparation.json");
  await writeGeneration(store, "saved", [records.intent(1), records.saved(1)]);
  const unsaved = await writeGeneration(store, "unsaved", [records.checkpoint(2)]);
  const boxes: unknown[] = [];
  const host = new PptxNativeHost({
    app,
    installation: { version: "2.3.0", buildFolder: folder },
    fontScale: new FontScale(app, new Preferences(folder)),
    devRendererUrl: "http://127.0.0.1:1/",
    dialogs: {
      showOpenDialog: async () => [],
      async showMessageBox({ title, buttons = [] }) {
        boxes.push(title);
        return { button: buttons.indexOf(button), checked: false };
      },
      async showSaveDialog() {
        await whilePicking(store);
        return name ? join(folder, name) : undefined;
      },
    },
  });
  onTestFinished(host.dispose);
  const receipt = () => (existsSync(receiptPath) ? JSON.parse(readFileSync(receiptPath, "utf8")) : undefined);
  return { host, folder, store, unsaved, boxes, receipt };
}

test.each([
  [OLDER, true],
  [" 2.3-hotfix ", false],
  ["2.10", false],
  ["latest", true],
  ["3.2.3.4.5", true],
])("going from 2.3.0 to %s needs preparation: %s", (target, needed) => {
  expect(targetVersionRequiresRecoveryPreparation("2.3.0", target)).toBe(needed);
});

test("unsaved work is exported, and the receipt holds for that version and that store only", async () => {
  const { host, folder, unsaved, boxes, receipt } = await hostWith();
  expect([await host.prepareRecoveryDowngrade("2.4"), boxes, receipt()]).toEqual([true, [], undefined]);
  expect(await host.verifyRecoveryDowngradePreparation(OLDER)).toBe(false);

  expect([await host.prepareRecoveryDowngrade(OLDER), boxes]).toEqual([true, ["导出 Recovery 副本"]]);
  const outputPath = join(folder, "copy.pptx");
  expect(await versionOnDisk(outputPath)).toBe(2);
  expect(receipt()).toMatchObject({
    status: "prepared",
    stores: [{ choice: "saved-source" }, { choice: "export-recovery-copy", outputPath }],
  });
  expect(await host.verifyRecoveryDowngradePreparation(OLDER)).toBe(true);
  expect(await host.verifyRecoveryDowngradePreparation("2.2.8")).toBe(false);
  await unsaved.appendRecord(records.checkpoint(3));
  expect(await host.verifyRecoveryDowngradePreparation(OLDER)).toBe(false);
});

test.each([
  ["declines the export", { button: "取消安装" }, ["导出 Recovery 副本"]],
  ["cancels the picker", { name: "" }, ["导出 Recovery 副本"]],
  ["picks a file that exists", { name: "mine.pptx" }, ["导出 Recovery 副本", "无法导出 Recovery 副本"]],
])("nothing is installed or written when the person %s", async (_, user, shown) => {
  const { host, folder, boxes, receipt } = await hostWith(user);
  writeFileSync(join(folder, "mine.pptx"), "mine");
  expect([await host.prepareRecoveryDowngrade(OLDER), boxes, receipt()]).toEqual([false, shown, undefined]);
  expect([readdirSync(folder), readFileSync(join(folder, "mine.pptx"), "utf8")]).toEqual([
    ["data", "mine.pptx"],
    "mine",
  ]);
});

test("an unreadable generation stops the preparation before anything is exported", async () => {
  const { host, store, boxes } = await hostWith();
  mkdirSync(join(store, "unreadable"));
  expect([await host.prepareRecoveryDowngrade(OLDER), boxes]).toEqual([false, ["无法安全安装旧版本"]]);
});

test("work that appears during the preparation invalidates the receipt", async () => {
  const { host, receipt } = await hostWith({
    whilePicking: async (store) => void (await writeGeneration(store, "late", [records.checkpoint(1)])),
  });
  expect([await host.prepareRecoveryDowngrade(OLDER), receipt().status]).toEqual([false, "invalidated"]);
  expect(await host.verifyRecoveryDowngradePreparation(OLDER)).toBe(false);
});
