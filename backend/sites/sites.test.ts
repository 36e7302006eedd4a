import { existsSync, readdirSync, readFileSync, symlinkSync } from "node:fs";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { runInNewContext } from "node:vm";
import { expect, test } from "vitest";
import { TINY_PNG } from "../../pptx-runtime/testing/index.ts";
import {
  DESKTOP_CAPABILITY_HEADER,
  type RouteBody,
  type RouteInput,
  routePath,
} from "../../shared/conversation/index.ts";
import { CAPABILITY } from "../testing/client.ts";
import { answered, threadWithModel } from "../testing/rig.ts";

/** A conversation with a web page that isn't released yet. */
async function begunSite() {
  const rig = await threadWithModel();
  const [told = ""] = await rig.run(["create_site", {}]);
  const [, id = ""] = /siteId (\S+)/.exec(told) ?? [];
  const [, folder = ""] = /write_file to (.+)/.exec(told) ?? [];
  const release = (name: string) => ["release_site", { siteId: id, name }] as const;
  const write = (path: string, content: string) => ["write_file", { path: join(folder, path), content }] as const;
  const sites = async () => (await rig.client.call("sites", {})).sites;
  const place = (query: RouteInput<"sitePreview">["query"] = {}) =>
    rig.client.call("sitePreview", { params: { id }, query });
  return { ...rig, siteId: id, folder, release, write, sites, place };
}

test("an agent makes a page, and each revision stays as it was released", async () => {
  const { client, id, siteId, folder, run, release, write, sites, place } = await begunSite();
  expect(await run(release("番茄钟"))).toEqual([expect.stringContaining("no index.html")]);
  expect(await sites()).toEqual([]);

  const charts =
    '<script src="https://cdn.example.com/npm/echarts@5/dist/echarts.min.js" integrity="sha384-a"></script>';
  await run(
    write("index.html", "<!doctype html>\n<h1>一</h1>"),
    write("js/main.js", "go()"),
    write("more/charts.html", charts),
  );
  symlinkSync(join(folder, "..", ".."), join(folder, "out"), "junction");
  await run(release("番茄钟"));
  expect((await answered(client, id))?.extra?.siteDelivery).toMatchObject([{ appId: siteId, revision: 1 }]);
  await client.call("changeSite", { params: { id: siteId }, body: { name: "我的番茄钟", favorite: true } });
  await run(write("index.html", "<h1>二</h1>"), release("番茄钟"));
  expect(await sites()).toMatchObject([{ id: siteId, name: "我的番茄钟", favorite: true, revision: 2, threadId: id }]);

  const [first, newest] = [await place({ revision: 1 }), await place()];
  expect(readFileSync(fileURLToPath(first.localUrl), "utf8")).toMatch(/^<!doctype html><script>[\s\S]*<h1>一/);
  expect(readdirSync(first.folder).sort()).toEqual(["echarts.min.js", "index.html", "js", "more"]);
  expect(readFileSync(join(first.folder, "more", "charts.html"), "utf8")).toContain('<script src="../echarts.min.js">');
  const read = (path: string, projectPath: string) => client.call("readText", { body: { path, projectPath } });
  expect((await read("index.html", newest.folder)).content).toContain("二");
  await expect(read("index.html", folder)).rejects.toThrow("OUTSIDE_PROJECT");
  await expect(read("../../../../backend/certificate-key.pem", newest.folder)).rejects.toThrow("OUTSIDE_PROJECT");

  await run(release("计时器"));
  expect((await sites())[0]?.name).toBe("计时器");

  await client.call("deleteSite", { params: { id: siteId } });
  expect([folder, first.folder, newest.folder].filter(existsSync)).toEqual([]);
  await expect(place()).rejects.toThrow("SITE_NOT_FOUND");
});

test("only the latest revisions are kept, and are shown in place of earlier ones", async () => {
  const { run, release, write, place } = await begunSite();
  await run(write("index.html", "<h1>一</h1>"), release("一"));
  const { folder } = await place();
  await run(...Array.from({ length: 20 }, () => release("一")));
  expect([existsSync(folder), await place({ revision: 1 })]).toMatchObject([false, { revision: 2 }]);
  expect(existsSync((await place({ revision: 1 })).folder)).toBe(true);
});

test.each([
  ["[[quick_action:智能网页]] 做一个番茄钟", true, false],
  ["[[quick_action:智能网页]]", true, true],
  ["用智能网页搭建技能做一个番茄钟", true, false],
  ["智能网页搭建是什么", false, false],
])(
  "for the message %j, the model is told to make a page: %j, and to ask for details first: %j",
  async (message, isWanted, asks) => {
    const { client, model, id } = await threadWithModel();
    model.script({ text: "好" });
    await client.send(id, message);
    await answered(client, id);
    const told = model.requests[0]?.userTexts.at(-1) ?? "";
    expect([told.includes("create_site"), told.includes("They have not said")]).toEqual([isWanted, asks]);
  },
);

test("only the desktop can set a page's cover, and only for the shown revision", async () => {
  const { client, siteId, run, release, write, sites } = await begunSite();
  await run(write("index.html", "<h1>一</h1>"), release("一"));
  const cover = (body: RouteBody<"siteThumbnail">, capability = CAPABILITY) =>
    client.call("siteThumbnail", { params: { id: siteId }, body }, { [DESKTOP_CAPABILITY_HEADER]: capability });
  const snapshot = `data:image/png;base64,${Buffer.from(TINY_PNG).toString("base64")}`;
  await expect(cover({ codeVersion: 1, snapshot }, "guessed")).rejects.toThrow("FORBIDDEN");
  await expect(cover({ codeVersion: 1, snapshot: "data:image/png;base64,AAAA" })).rejects.toThrow("INVALID_REQUEST");
  expect(await cover({ codeVersion: 2, snapshot })).toEqual({ ready: false });
  expect(await cover({ codeVersion: 1, snapshot })).toEqual({ ready: true });
  expect(await sites()).toMatchObject([{ coverRevision: 1 }]);
  const address = routePath("siteCover", { params: { id: siteId }, query: { version: "1" } });
  const { headers } = await client.raw("GET", address, { Authorization: `Bearer ${client.token}` });
  expect(headers).toMatchObject({ "content-type": "image/png", "cache-control": expect.stringContaining("immutable") });
});

test("opened from disk, each page keeps its data apart from the others'", async () => {
  const { run, release, write, place } = await begunSite();
  await run(write("index.html", "<html><head></head></html>"), release("一"));
  const [, script = ""] =
    /<script>(.*)<\/script>/s.exec(readFileSync(fileURLToPath((await place()).localUrl), "utf8")) ?? [];
  const shared = new Map([["todos", "another page's"]]);
  const own = Object.create({
    getItem: (key: string) => shared.get(key) ?? null,
    setItem: (key: string, value: string) => void shared.set(key, value),
  });
  const page: Record<string, unknown> = { location: { protocol: "file:" }, localStorage: own };
  page.window = page;
  const seen = runInNewContext(
    `${script}; const before = localStorage.getItem("todos"); localStorage.todos = 1; [before, localStorage.todos]`,
    page,
  );
  expect([...seen, shared.get("todos")]).toEqual([null, "1", "another page's"]);
});
