import { expect, test } from "vitest";
import { text } from "../../analysis/testing/pages.ts";
import type { OpRecord } from "../../ops/index.ts";
import {
  pagePlanCellsForShell,
  pagePlanRolesForShell,
  planDeckStructure,
  planShell,
  validateDeckPagePlan,
  validatePagePlan,
} from "../index.ts";
import { applied } from "../testing/applied.ts";

const NAMES = ["cover", "content", "section", "closing"];
const TEMPLATE = { templatePageCount: 4, rolePages: { cover: 0, content: 1, section: 2, closing: 3 } };
const SHELL = { includeCover: true, bodyCount: 3, includeEnding: true };

async function orderAfter(names: string[], ops: OpRecord[]): Promise<string> {
  const { infos } = await applied(
    names.map((name) => [text(2, [0, 0, 300, 50], name)]),
    ops,
  );
  return infos.map(([first]) => first?.text ?? "blank").join(" ");
}

test("a deck's pages are copies of their roles' pages, in the planned order", async () => {
  const plan = planDeckStructure({ ...TEMPLATE, roles: ["closing", "constructor", "section", "content", "cover"] });
  expect(await orderAfter(NAMES, plan.ops)).toBe("closing content section content cover");
  expect(plan).toMatchObject({ pageCount: 5, fellBackRoles: ["constructor"] });
  expect(() => planDeckStructure({ ...TEMPLATE, templatePageCount: 3, roles: ["closing"] })).toThrow(
    "角色 closing 的母版页下标越界",
  );
});

test.each([
  [{ bodyRoles: ["section", "content", "toc"] }, NAMES, "cover section content content closing", ["toc"]],
  [{ includeCover: false, bodyCount: 1, rolePages: { closing: 3 } }, NAMES, "blank closing", []],
  [
    {
      bodyCount: 4,
      bodyRoles: ["content", "section", "content", "toc"],
      existingBodyCount: 2,
      existingBodyRoles: ["content", "section"],
    },
    ["cover", "a", "b", "closing"],
    "cover a b a b closing",
    ["toc"],
  ],
])("the shell of %j", async (request, pages, order, fellBackRoles) => {
  const plan = planShell({ ...TEMPLATE, ...SHELL, ...request });
  expect(await orderAfter(pages, plan.ops)).toBe(order);
  expect(plan).toMatchObject({ pageCount: order.split(" ").length, fellBackRoles });
});

test("a page plan can have more pages than requested, in any order", () => {
  const pages = [
    { index: 6, role: "closing", cell: 2 },
    { index: 1, role: "cover" },
    { index: 5, cell: 99 },
    { index: 2, cell: 3 },
    { index: 3, role: "section", cell: 1 },
    { index: 4, cell: 9, blocks: 4 },
  ];
  expect(validatePagePlan({ pages }, SHELL)).toEqual([]);
  expect(pagePlanRolesForShell({ pages }, SHELL)).toEqual(["content", "section", "content"]);
  expect(pagePlanCellsForShell({ pages }, SHELL)).toEqual({ 2: 3, 3: 1, 4: 9, 5: 2 });
});

test("all problems of a page plan are reported at once", () => {
  const pages = [{ index: 1, role: "cover" }, { index: 2, cell: "5" }, { index: 4, cell: 3, blocks: 0 }, null];
  const beginning = (...starts: string[]) => starts.map((start) => expect.stringContaining(start));
  expect(validatePagePlan({ pages }, SHELL)).toEqual(
    beginning(
      "只有 4 页",
      "第 3 条写的是 4",
      "第 4 条写的是 undefined",
      '（当前 "5"）',
      "blocks 必须是 1–64",
      "只用了 1 种格（3），至少需要 3 种",
    ),
  );
  expect(validateDeckPagePlan({ pages: pages.slice(0, 2) }, ["toc", "content", "closing"])).toEqual(
    beginning("写了 2 页", "pages[0].role 是 toc", "第 2 页是内容页", "0 种格（无）"),
  );
  expect(validateDeckPagePlan({ pages: 3 }, [])).toEqual(beginning("缺少 page-plan.json"));
});
