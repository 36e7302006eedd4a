import { expect, test } from "vitest";
import { startRig } from "../testing/rig.ts";
import { connectorFor } from "./catalogue.ts";

test("the entered data are sent in the way that the service expects, and are stored as secrets", () => {
  expect(connectorFor("github", { key: " $&ghp " })).toMatchObject({
    transport: "http",
    headers: [{ key: "Authorization", value: "Bearer $&ghp", sensitive: true }],
  });
  expect(connectorFor("amap", { key: "k" })).toMatchObject({
    transport: "stdio",
    env: [{ key: "AMAP_MAPS_API_KEY", value: "k", sensitive: true }],
  });
  expect(connectorFor("notion", {})).toMatchObject({ transport: "http", headers: [] });
});

test("a service can't be installed without its key, or if it isn't in the catalogue", async () => {
  const { client } = await startRig();
  const install = (catalogKey: string) =>
    client.call("installConnector", { params: { catalogKey }, body: { values: { key: " " } } });
  await expect(install("github")).rejects.toThrow("请填写个人访问令牌");
  await expect(install("gone")).rejects.toThrow("NOT_FOUND");
  expect((await client.call("connectorCatalogue", {})).some((entry) => entry.installedConnectorId)).toBe(false);
  expect(await client.call("connectors", {})).toEqual([]);
});
