import { json } from "node:stream/consumers";
import { afterEach, expect, test, vi } from "vitest";
import { serve } from "../../../packages/desktop/testing/test-server.ts";
import { checkTarselFiles } from "./classified-files.ts";
import { SensitiveNames } from "./sensitive-names.ts";

const HOUR_MS = 3_600_000;
const SCENES = [
  null,
  { sceneName: "正文", blacklist: [{ zhWord: "计划" }] },
  {
    sceneName: "FileName",
    blacklist: [{ zhWord: " 机密 ", enWord: "plan" }, { zhWord: "", enWord: "Salary.xlsx.bak" }, {}],
  },
];

afterEach(() => void vi.unstubAllEnvs());

test("file names are screened by the service's rules, which are asked for again only when they are old", async () => {
  const requests: string[] = [];
  const service = await serve(({ url, headers }, response) => {
    requests.push(`${url} ${headers.authorization} ${headers["x-quorvel-user"]}`);
    response.end(JSON.stringify({ status: requests.length === 1 ? "200" : 200, success: true, data: SCENES }));
  });
  vi.stubEnv("QUORVEL_LOGIN_STATS_URL", `${service}/ignored/`);
  vi.stubEnv("QUORVEL_LOGIN_STATS_TOKEN", "wincred://stats");
  const names = new SensitiveNames((key) => (key.endsWith("TOKEN") ? "deployed" : undefined));
  const paths = ["/a/公司机密.pptx", "/机密/plan 计划.docx", "/a/SALARY.xlsx"];
  const now = vi.spyOn(Date, "now");
  const flagged = [];
  for (const hour of [0, 2, 3, 26, 27]) {
    now.mockReturnValue(hour * HOUR_MS);
    flagged.push([(await names.checkBlacklistFiles(paths)).length, requests.length]);
  }
  expect(flagged).toEqual([
    [0, 1],
    [0, 1],
    [2, 2],
    [2, 2],
    [2, 3],
  ]);
  expect(await names.checkBlacklistFiles(paths)).toEqual([paths[0], paths[2]]);
  expect(requests[0]).toBe("/api/desensitive/black-rule Bearer deployed system");
  vi.stubEnv("QUORVEL_LOGIN_STATS_URL", " ");
  expect(await names.checkBlacklistFiles(paths)).toEqual([]);
});

test("classified files are requested once for each folder, and a folder without an answer is allowed", async () => {
  const asked: unknown[] = [];
  const agent = await serve(async (request, response) => {
    if (asked.push(await json(request)) === 3) return void response.destroy();
    const tarselPaths = ["\\A\\1.DOC", "/a/2.doc", "/b/1.doc", "/c/1.doc"];
    response.end(JSON.stringify({ status: "success", isExistTarsel: true, tarselPaths }));
  });
  const paths = ["/a/1.doc", "/b/1.doc", "/a/2.doc", "/a/3.doc", "/c/1.doc"];
  expect(await checkTarselFiles(paths, agent)).toEqual(["/a/1.doc", "/a/2.doc", "/b/1.doc"]);
  expect(asked).toEqual(["/a", "/b", "/c"].map((filePath) => ({ filePath, pageNo: 1, pageSize: 500 })));
});
