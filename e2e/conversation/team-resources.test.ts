import { expect, test } from "vitest";
import { noticed, offerFeatures, startLauncher } from "../driver/index.ts";
import { testHome } from "../driver/test-home.ts";

test("a skill that a team shares is installed, and removed only after a warning if an expert needs it", async () => {
  const { page, window } = await startLauncher(testHome());
  // Stands for the organisation's service in the maker's cloud.
  const rules = { id: "rules", kind: "skill", displayName: "差旅制度", description: "报销标准", installed: false };
  const asked: string[] = [];
  await offerFeatures(window, "teamResources");
  await window.route("**/api/enterprise/resources**", (route) => route.fulfill({ json: { resources: [rules] } }));
  await window.route("**/api/enterprise/resources/rules**", (route) => {
    const { pathname, search } = new URL(route.request().url());
    asked.push(`${route.request().method()} ${pathname.split("/").at(-1)}${search}`);
    if (route.request().method() === "DELETE" && !search) {
      const json = { code: "enterprise_skill_required_by_expert", dependents: ["报销专家"] };
      return route.fulfill({ status: 409, json });
    }
    rules.installed = route.request().method() === "POST";
    return route.fulfill({ json: { ok: true } });
  });
  await page.goto(new URL("/extension?tab=team", page.url()).href);
  const card = page.getByRole("listitem").filter({ hasText: "差旅制度" });
  await card.getByRole("button", { name: "安装" }).click();
  await noticed(page, "“差旅制度”已安装");
  await card.getByRole("button", { name: "卸载" }).click();
  const question = page.getByRole("alertdialog", { name: "“差旅制度”正在被使用" });
  await question.getByText("“报销专家”依赖它").waitFor();
  await question.getByRole("button", { name: "仍然卸载" }).click();
  await card.getByRole("button", { name: "安装" }).waitFor();
  expect(asked).toEqual(["POST install", "DELETE rules", "DELETE rules?confirmed=true"]);
});
