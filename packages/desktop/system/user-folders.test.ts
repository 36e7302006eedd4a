import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { recordingTools } from "../testing/recording-tools.ts";
import { readShellFolders, readUserDirs } from "./user-folders.ts";

/** Formats a value with variables like Windows: 25 bytes in each line, which continue on the next one. */
function expandable(text: string): string {
  const bytes = Array.from(Buffer.from(`${text}\0`, "utf16le"), (byte) => byte.toString(16).padStart(2, "0"));
  const lines = bytes.join(",").match(/(..,){1,25}(..$)?|..$/g);
  return `hex(2):${lines?.join("\\\r\n  ")}`;
}

test.skipIf(process.platform === "win32")("Windows tells where OneDrive has taken the folders", () => {
  const tools = recordingTools();
  const exported = [
    "Windows Registry Editor Version 5.00",
    "",
    "[HKEY_CURRENT_USER\\Software\\Microsoft\\Windows\\CurrentVersion\\Explorer\\User Shell Folders]",
    `"Personal"=${expandable("%USERPROFILE%\\OneDrive - 公司\\文档")}`,
    '"{374DE290-123F-4565-9164-39C4925E467B}"="D:\\\\下载"',
    `"Fonts"=${expandable("C:\\Fonts")}`,
    "",
  ].join("\r\n");
  writeFileSync(join(tools.home, "exported"), `\ufeff${exported}`, "utf16le");
  tools.install("reg", 'cat exported > "$3"');
  expect(readShellFolders({ USERPROFILE: "C:\\Users\\张 三" })).toEqual({
    documents: "C:\\Users\\张 三\\OneDrive - 公司\\文档",
    downloads: "D:\\下载",
  });

  tools.install("reg", "exit 1");
  const answer = { Desktop: null, Personal: "C:\\Users\\张 三\\OneDrive - 公司\\文档" };
  writeFileSync(join(tools.home, "answer"), `\ufeff${JSON.stringify(answer)}\r\n`, "utf16le");
  tools.install("powershell.exe", 'cat answer > "$QUORVEL_FOLDERS"');
  expect(readShellFolders({})).toEqual({ documents: answer.Personal });
  tools.install("powershell.exe", "exit 1");
  expect(readShellFolders({})).toEqual({});
});

test.skipIf(process.platform === "win32")("Linux tells what these folders are called in the person's language", () => {
  const { home } = recordingTools();
  const lines = [
    "# 桌面",
    'XDG_DESKTOP_DIR="$HOME/"',
    'XDG_DOCUMENTS_DIR="$HOME/文档"',
    'XDG_DOWNLOAD_DIR="/data/下载"',
  ];
  writeFileSync(join(home, "user-dirs.dirs"), `${lines.join("\n")}\n`);
  expect(readUserDirs()).toEqual({ documents: join(home, "文档"), downloads: "/data/下载" });
  expect(readUserDirs({ XDG_CONFIG_HOME: join(home, "none") })).toEqual({});
});
