import { expect, test } from "vitest";
import { CREDENTIAL_FIELD } from "./credentials.ts";
import { redactSharedField, redactSharedReport, redactSharedWords } from "./shared-text.ts";

test("a field counts as a credential if its name ends with a word for one", () => {
  const names = ["password", "user_password", "db-pwd", "SK", "accessToken", "apiKey"];
  const others = ["userPassword", "mytoken", "task", "desk", "api_key_id"];
  expect([...names, ...others].filter((name) => CREDENTIAL_FIELD.test(name))).toEqual(names);
});

test.each([
  ["password=Ab3 cd; user=ann", "password=••••; user=ann"],
  [String.raw`{"password": "a\"b", "user": "ann"}`, `{"password": "••••", "user": "ann"}`],
  ["mypassword=abc my_password=abc", "mypassword=abc my_password=••••"],
  ["token abcde, token abcdef", "token abcde, token ••••"],
  ["secret 'open sesame' was refused", "secret '••••' was refused"],
  ['sk "never closed\nnext line', 'sk "••••\nnext line'],
  ["密码：春眠不觉晓；重试 2 次", "密码：••••；重试 2 次"],
])("the report %j is shared as %j", (text, shared) => expect(redactSharedReport(text)).toBe(shared));

test.each([
  ["密码：abc123，请勿外传", "密码：••••，请勿外传"],
  ["登录密码: 123456", "登录密码: ••••"],
  ['api_key = "k3y-0f-ann"', 'api_key = "••••"'],
  ["密钥：用于加密通信", "密钥：用于加密通信"],
  ["输入 token：5,321，secret projects", "输入 token：5,321，secret projects"],
])("the text %j is shared as %j", (text, shared) => expect(redactSharedWords(text)).toBe(shared));

test("a field's value is masked for its name", () => {
  const fields = [
    ["登录密码", "654321"],
    ["本月 token", "5,321"],
    ["客户", "a1b2c3"],
  ] as const;
  expect(fields.map(([name, value]) => redactSharedField(name, value))).toEqual(["••••", "5,321", "a1b2c3"]);
});
