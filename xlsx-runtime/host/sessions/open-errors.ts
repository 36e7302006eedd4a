/** Converts errors of opening workbooks to messages for people. */
import { basename } from "node:path";
import { CodedError, errorCode, errorMessage } from "../../../shared/index.ts";
import { log } from "../state/runtime.ts";

const REASONS: Readonly<Record<string, string>> = {
  XLSX_ENCRYPTED: "{file}受密码保护，无法打开。",
  XLSX_NOT_A_WORKBOOK: "{file}不是工作簿，或者不完整。",
  XLSX_DAMAGED: "{file}已损坏，无法打开。",
  XLSX_UNSAFE: "{file}过大，或含有不安全的内容，无法打开。",
  ERR_FS_FILE_TOO_LARGE: "{file}超过 2 GB，无法打开。",
  XLSX_SIDECAR_GONE: "打开{file}时出错，请重试。",
  ENOENT: "找不到{file}。",
  EACCES: "没有读取{file}的权限。",
  // Windows returns these codes for the two errors above.
  EPERM: "没有读取{file}的权限。",
  EBUSY: "{file}正被其他程序占用。请先在 Excel 等程序中关闭它，然后重试。",
};

/** The message names the file, since another workbook may be open where it is shown. `path` is undefined for a new one. */
export function openingError(error: unknown, path: string | undefined): unknown {
  log(`a workbook could not be opened: ${errorMessage(error)}`, "WARN");
  const code = errorCode(error);
  const reason = code === undefined ? undefined : REASONS[code];
  if (code === undefined || reason === undefined) return error;
  const file = path === undefined ? "新工作簿" : `“${basename(path)}”`;
  const message = reason.replace("{file}", () => file);
  return new CodedError(code, message, { cause: error });
}
