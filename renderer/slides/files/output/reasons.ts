import { errorMessage } from "../../../../shared/index.ts";
import { defineMessages } from "../../../ui-kit/index.ts";

const t = defineMessages({
  notWritable: [
    "没有写入权限，或者文件正在其他程序中打开",
    "it may not be written, or another program has the file open",
  ],
  noSpace: ["磁盘空间不足", "the disk is full"],
  noFolder: ["找不到这个文件夹", "the folder cannot be found"],
});

const REASONS: Readonly<Record<string, () => string>> = {
  EACCES: t.notWritable,
  EBUSY: t.notWritable,
  EPERM: t.notWritable,
  EROFS: t.notWritable,
  EDQUOT: t.noSpace,
  ENOSPC: t.noSpace,
  RESOURCE_STREAM_DISK_RESERVATION_FAILED: t.noSpace,
  ENOENT: t.noFolder,
};

/**
 * Tells why slides couldn't be exported or printed. The system's errors arrive as English text, and name a temporary
 * file.
 */
export function reasonOf(error: unknown): string {
  const text = errorMessage(error);
  return REASONS[/\b(?:E[A-Z]{3,}|RESOURCE_[A-Z_]+)\b/.exec(text)?.[0] ?? ""]?.() ?? text;
}
