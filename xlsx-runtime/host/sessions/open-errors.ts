/** Converts errors of opening workbooks to messages for people. */
import { CodedError, errorCode, errorMessage } from "../../../shared/index.ts";
import { log } from "../state/runtime.ts";

const REASONS: Readonly<Record<string, string>> = {
  XLSX_ENCRYPTED: "此工作簿受密码保护，无法打开。",
  XLSX_NOT_A_WORKBOOK: "此文件不是工作簿，或者不完整。",
  XLSX_DAMAGED: "此工作簿已损坏，无法打开。",
  XLSX_UNSAFE: "此工作簿过大，或含有不安全的内容，无法打开。",
  XLSX_SIDECAR_GONE: "打开此工作簿时出错，请重试。",
  ENOENT: "找不到此工作簿。",
  EACCES: "没有读取此工作簿的权限。",
  // Windows returns these codes for the two errors above.
  EPERM: "没有读取此工作簿的权限。",
  EBUSY: "此工作簿正被其他程序占用。请先在 Excel 等程序中关闭它，然后重试。",
};

export function openingError(error: unknown): unknown {
  log(`a workbook could not be opened: ${errorMessage(error)}`, "WARN");
  const code = errorCode(error);
  const reason = code === undefined ? undefined : REASONS[code];
  return code === undefined || reason === undefined ? error : new CodedError(code, reason, { cause: error });
}
