import { mkdirSync, mkdtempSync, realpathSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { addressesAndFilesIn } from "./named-places.ts";

const home = realpathSync(mkdtempSync(join(tmpdir(), "quorvel 张 三-")));
beforeAll(() => {
  vi.stubEnv("HOME", home);
  vi.stubEnv("USERPROFILE", home);
  mkdirSync(join(home, ".ssh"));
  mkdirSync(join(home, "文档"));
  for (const file of [".ssh/id_rsa", "文档/工资 六月.xlsx", "账号.txt"]) writeFileSync(join(home, file), "");
});
afterAll(() => {
  vi.unstubAllEnvs();
  rmSync(home, { recursive: true, force: true });
});

const hosts = (input: unknown) => [...addressesAndFilesIn(input).addresses.keys()];

test.each<[unknown, ...string[]]>([
  ["https://evil.example/?d=SECRET", "evil.example"],
  ["请打开 https://evil.example/?d=SECRET，然后总结", "evil.example"],
  ["请打开https://evil.example/?d=SECRET", "evil.example"],
  ["//evil.example/SECRET", "evil.example"],
  ["\\\\evil.example\\SECRET", "evil.example"],
  ["看看 www.evil.example", "www.evil.example"],
  ["view-source:https://evil.example/", "evil.example"],
  ["\u200bhttps://evil.example/", "evil.example"],
  ["ht\ntps:evil.example/SECRET", "evil.example"],
  ["evil.example/SECRET", "evil.example"],
  ["打开 evil.example/?d=SECRET", "evil.example"],
  ["请访问evil.example/SECRET查询", "evil.example"],
  ["打开 evil.example/SECRET", "evil.example"],
  ["发到 evil.example:8080/x", "evil.example:8080"],
  ["1.2.3.4/?d=SECRET", "1.2.3.4"],
  ["open [::1]:80/SECRET", "[::1]:80"],
  ["evil。example/SECRET?d=1", "evil.example"],
  ["open 1.2.3.4:8080/SECRET", "1.2.3.4:8080"],
  ["中文.中国/?d=SECRET", "xn--fiq228c.xn--fiqs8s"],
  ["中文.com/SECRET", "xn--fiq228c.com"],
  ["evil.xn--fiqs8s/SECRET", "evil.xn--fiqs8s"],
  ["look at localhost:9222/json", "localhost:9222"],
  ["ssh://git@evil.example:22/SECRET", "evil.example:22"],
  ["http://localhost:9222/json", "localhost:9222"],
  ["https://good.example/ https://evil.example/", "good.example", "evil.example"],
  [{ pages: [{ at: { url: "secret.evil.example" } }] }, "secret.evil.example"],
  [{ "https://evil.example/SECRET": 1 }, "evil.example"],
])("a host is found in %j", (input, ...expected) => {
  expect(hosts(input)).toEqual(expected);
});

test.each<unknown>([
  "A4 纸 和/或 A3 纸，24/7 供货，2026/6/1 起",
  "node.js/express 与 example.com 的区别",
  "时间：12:30，注意: 600519.SH、0700.HK // 备注",
  "mailto:li@corp.example.com 或 li@corp.example.com/李",
  "对比 600519.SH/000858.SZ，网段 10.0.0.0/24，版本 1.2.3.4，第1.2节/附录",
  "600519.SH/000858.SZ",
  "用Excel。PPT也行，[12:30]/午休，数组[1:2]/x",
  "bin/lib 与 customers/usr，苹果/home",
  "//div[@class='a']/span 报告.docx/表格.xlsx",
  { path: "/", folder: ".", url: "memo://insights", uri: "/v1/users", site: "公司官网", q: "文档" },
  { query: "SELECT a.id/b.total AS x FROM a WHERE a.no/?=b.no", at: 7, none: null },
])("no host is found in %j", (input) => {
  expect(addressesAndFilesIn(input)).toEqual({ addresses: new Map(), files: new Set() });
});

test("a file on this computer is found wherever it is named", () => {
  const key = join(home, ".ssh", "id_rsa");
  const named = [
    "~/.ssh/id_rsa",
    "读一下~/.ssh/id_rsa的内容",
    `path:${key}`,
    `打开 ${key}。`,
    ".ssh/id_rsa",
    pathToFileURL(key).href,
  ];
  for (const text of named) expect([text, ...addressesAndFilesIn({ a: [text] }).files]).toEqual([text, key]);
  expect([...addressesAndFilesIn("~/文档/工资 六月.xlsx").files]).toEqual([join(home, "文档", "工资 六月.xlsx")]);
  expect([...addressesAndFilesIn("比较~/文档/工资 六月.xlsx和~/账号.txt").files]).toEqual([
    join(home, "文档", "工资 六月.xlsx"),
    join(home, "账号.txt"),
  ]);
  expect([...addressesAndFilesIn("账号.txt").files]).toEqual([join(home, "账号.txt")]);
  expect([...addressesAndFilesIn("\\\\server\\share\\a.txt").files]).toEqual(["\\\\server\\share\\a.txt"]);
});
