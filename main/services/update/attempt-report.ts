/**
 * Reads the result of the last update. The update's executor runs longer than the program, so only the next start can
 * tell the person.
 */
import { readFileSync, rmSync } from "node:fs";
import { join } from "node:path";
import { z } from "zod";
import { compareVersionNumbers, orElse } from "../../../shared/index.ts";
import { updatesFolder } from "./updates-folder.ts";

const COMPONENT_FAILED = "更新组件出现异常";

/** The stages at which an attempt can have ended, with their texts for the person. */
const STAGES = {
  "invalid-args": COMPONENT_FAILED,
  "marker-timeout": "更新流程未能确认退出许可",
  "parent-exit-timeout": "应用未能在限定时间内退出",
  "install-failed": "安装程序未成功完成",
  "version-mismatch": "安装后版本校验未通过",
  "uac-declined": "系统授权（UAC）被取消，安装未执行",
  success: COMPONENT_FAILED,
} as const;

const attemptSchema = z.object({
  schemaVersion: z.literal(1),
  startedAt: z.string().catch(""),
  expectedVersion: z.string().min(1),
  stage: z.enum(Object.keys(STAGES) as (keyof typeof STAGES)[]),
  exitCode: z.number().catch(-1),
  detail: z.string(),
});
type UpdateAttemptRecord = z.infer<typeof attemptSchema>;

/** Reads the report of an update. Undefined if there is none or it is invalid. */
export function readPendingUpdateAttempt(folder = updatesFolder()): UpdateAttemptRecord | undefined {
  const path = join(folder, "last-attempt.json");
  return orElse(() => {
    const text = readFileSync(path, "utf8");
    // The report is deleted before it is parsed, so that it is read only once whatever it contains.
    rmSync(path, { force: true });
    return attemptSchema.safeParse(JSON.parse(text)).data;
  }, undefined);
}

/** Whether a failure should be reported. It shouldn't if a newer version has been installed meanwhile. */
export function isReportableUpdateFailure(
  { stage, expectedVersion }: UpdateAttemptRecord,
  currentVersion: string,
): boolean {
  return stage !== "success" && compareVersionNumbers(numbersIn(expectedVersion), numbersIn(currentVersion)) > 0;
}

export function describeUpdateAttemptFailure({ stage }: UpdateAttemptRecord): string {
  return STAGES[stage];
}

function numbersIn(version: string): number[] {
  return version.split(".").map((part) => Number.parseInt(part, 10) || 0);
}
