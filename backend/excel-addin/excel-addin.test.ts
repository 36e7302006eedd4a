import { mkdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { dirname } from "node:path";
import { expect, test } from "vitest";
import { addinManifestPath } from "../../excel-addin/manifest.ts";
import { MANIFEST } from "../../excel-addin/testing/manifest.ts";
import { scriptedExcel } from "../../excel-addin/testing/scripted-excel.ts";
import { DESKTOP_CAPABILITY_HEADER } from "../../shared/conversation/index.ts";
import { CAPABILITY } from "../testing/client.ts";
import { startRig } from "../testing/rig.ts";

test.skipIf(process.platform === "win32")("the add-in is made known to Excel, kept in step, and removed", async () => {
  const excel = scriptedExcel();
  const { client, dataRoot } = await startRig();
  const provision = { body: { rootTrustConfirmed: true, context: "ui" } } as const;
  const asDesktop = { [DESKTOP_CAPABILITY_HEADER]: CAPABILITY };
  const look = () => client.call("excelAddinStatus", {}, asDesktop);
  const install = () => client.call("provisionExcelAddin", provision, asDesktop);

  await expect(client.call("provisionExcelAddin", provision)).rejects.toThrow("403");
  expect(await look()).toEqual({ status: "unavailable" });
  await expect(install()).rejects.toThrow("409");

  const manifest = addinManifestPath(dataRoot);
  mkdirSync(dirname(manifest), { recursive: true });
  writeFileSync(manifest, MANIFEST);
  expect(await look()).toEqual({ status: "absent" });
  excel.write("refuses", "");
  await expect(install()).rejects.toThrow("409");
  expect(await look()).toEqual({ status: "absent" });
  rmSync(excel.path("refuses"));
  expect(await install()).toEqual({ status: "ready" });
  expect(await look()).toEqual({ status: "ready" });
  excel.start();
  expect(await install()).toEqual({ status: "waiting-for-excel" });

  excel.write("registered", "C:\\earlier\\Quorvel.xml");
  expect(await client.call("syncExcelAddinManifest", {}, asDesktop)).toEqual({ status: "ready" });
  expect(readFileSync(excel.path("registered"), "utf8")).toBe(`${manifest}\n`);
  expect(await client.call("removeExcelAddin", {}, asDesktop)).toEqual({ status: "absent" });
  excel.uninstall();
  expect(await look()).toEqual({ status: "unavailable" });
});
