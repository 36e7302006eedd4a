import { mkdirSync, symlinkSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { expect, test } from "vitest";
import { scratchFolder } from "../../../../pptx-runtime/testing/scratch.ts";
import { RendererLocationPolicy } from "../index.ts";

test("a packaged page can only load its own files", () => {
  const folder = scratchFolder();
  const rootPath = join(folder, "page");
  const url = (name: string) => pathToFileURL(join(rootPath, name)).href;
  mkdirSync(rootPath);
  for (const name of ["index.html", "../outside.html"]) writeFileSync(join(rootPath, name), "");
  symlinkSync(folder, join(rootPath, "link"), "junction");
  const policy = RendererLocationPolicy.packaged({ rootPath, entryUrl: url("index.html") });

  const own = [`${url("index.html")}?mode=audience`];
  const loadable = [...own, "data:,", `blob:${url("index.html")}`, "quorvel-pptx-media://resource/a"];
  const foreign = [url("link/outside.html"), url("missing.html"), "https://example.com/", "blob:http://a/b", "?"];
  const all = [...loadable, ...foreign];
  expect(all.filter((address) => policy.allowsMainFrame(address))).toEqual(own);
  expect(all.filter((address) => policy.allowsSubresource(address))).toEqual(loadable);
  expect(policy.contentSecurityPolicy()).toMatch(/script-src 'self';.*connect-src 'none'$/);
  expect(() => RendererLocationPolicy.packaged({ rootPath, entryUrl: url("../outside.html") })).toThrow("rendererRoot");
});

test.each([
  ["http://127.0.0.1:5173/app/editor", true, true],
  ["http://127.0.0.1:5173/app/..%2fapi", false, true],
  ["http://127.0.0.1:5173/app/%5c", false, true],
  ["http://127.0.0.1:5173/app/%E0%A4%A", false, true],
  ["http://127.0.0.1:5173/api/x", false, false],
  ["http://127.0.0.1:5173/apiary", false, true],
  ["http://127.0.0.1:5174/app/", false, false],
  ["ws://127.0.0.1:5173/app/", false, true],
  ["ws://127.0.0.1:5173/other", false, false],
])("in development %s is the page: %s, may be loaded: %s", (address, isPage, isLoadable) => {
  const policy = RendererLocationPolicy.development({ entryUrl: "http://127.0.0.1:5173/app/", routeRoot: "app" });
  expect([policy.allowsMainFrame(address), policy.allowsSubresource(address)]).toEqual([isPage, isLoadable]);
});

test.each(["http://localhost:5173/app/", "http://127.0.0.1:5173/other/"])("%s is no development page", (entryUrl) => {
  expect(() => RendererLocationPolicy.development({ entryUrl, routeRoot: "/app/" })).toThrow(
    "development PPT renderer",
  );
});
