import { expect, test } from "vitest";
import { EnterpriseResourceRequestError, enterpriseErrorMessage } from "./requests.ts";

test.each([
  [401, { code: "enterprise_session_expired" }, "企业登录已失效，请重新登录后再试"],
  [401, { code: "other" }, "当前账号不是企业账号，无法使用团队资源"],
  [500, undefined, "请求失败（HTTP 500）"],
  [
    502,
    { code: "enterprise_install_dependencies_failed", failedSkills: ["a", "b"] },
    "依赖技能安装失败：a、b，请稍后重试",
  ],
  [502, { code: "enterprise_install_dependencies_failed", message: " 稍后 " }, "稍后"],
])("the answer %i %j shows “%s”", (status, body, text) => {
  expect(enterpriseErrorMessage(new EnterpriseResourceRequestError(status, body))).toBe(text);
});

test("a resource that an expert needs requires a confirmation, and a missing answer is a network error", () => {
  const body = { code: "enterprise_skill_required_by_expert", dependents: ["报销专家"] };
  const error = new EnterpriseResourceRequestError(409, body);
  expect([error.isSkillDependencyConfirmation, error.dependents]).toEqual([true, ["报销专家"]]);
  expect(enterpriseErrorMessage("offline")).toBe("网络异常，请稍后重试");
});
