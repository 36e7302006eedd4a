import { expect, it } from "vitest";
import { BackendError } from "../backend-access/index.ts";
import { describeError } from "./error-toast.tsx";

function refused(status: number, code: string): BackendError {
  return new BackendError(code, "没有成功", status, { refusal: { code, error: "没有成功" } });
}

it.each([
  ["a mistake of the person's", refused(400, "CONNECTOR_INVALID"), { message: "没有成功" }],
  ["a failure of the backend", refused(500, "INTERNAL"), { message: "没有成功", detail: "INTERNAL" }],
  ["an answer without a record", new BackendError("HTTP", "请求失败", 502), { message: "请求失败" }],
  ["no answer", new BackendError("NETWORK", "无法连接", 0), { message: "无法连接" }],
  ["a body with a sentence", { error_msg: "余额不足" }, { message: "余额不足" }],
  [
    "words that are for no person",
    new Error("connect ECONNREFUSED"),
    { message: "请重试", detail: "connect ECONNREFUSED" },
  ],
  ["an error without words", new Error(), { message: "请重试" }],
])("describes %s", (_, error, described) => {
  expect(describeError(error, { fallbackMessage: "请重试" })).toEqual(described);
});
