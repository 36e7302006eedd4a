/** The failures of a start before there is a window, with their reasons and what the person can do about them. */
import { mkdtempSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { AppPaths, DesktopApp, DesktopErrorCode } from "@quorvel/desktop";

export const DESKTOP_FAILURES = {
  DESKTOP_BROWSER_NOT_FOUND: [
    "没有找到 Chrome、Edge 或 Chromium，Lumaro 的窗口要由其中一个来显示。",
    "安装其中一个浏览器后重试。",
  ],
  DESKTOP_BROWSER_FORBIDDEN: [
    "公司的浏览器策略（RemoteDebuggingAllowed 或 DeveloperToolsAvailability）不允许 Lumaro 用这台电脑上的浏览器显示窗口。",
    "安装另一种浏览器（Chrome、Edge 或 Chromium）后重试，或请公司的管理员放开这两项策略。",
  ],
  DESKTOP_ADDRESS_BLOCKED: [
    "公司的浏览器策略（URLBlocklist）只允许打开指定的网站，其中没有 Lumaro 在这台电脑上的页面。",
    "请公司的管理员把 127.0.0.1 和 localhost 加入 URLAllowlist，或安装另一种浏览器（Chrome、Edge 或 Chromium）后重试。",
  ],
  DESKTOP_SCRIPTS_BLOCKED: [
    "公司的浏览器策略（DefaultJavaScriptSetting）只允许指定的网站运行 JavaScript，其中没有 Lumaro 在这台电脑上的页面。",
    "请公司的管理员把 127.0.0.1 和 [*.]localhost 加入 JavaScriptAllowedForUrls，或安装另一种浏览器（Chrome、Edge 或 Chromium）后重试。",
  ],
  DESKTOP_COOKIES_BLOCKED: [
    "公司的浏览器策略（DefaultCookiesSetting）只允许指定的网站使用 Cookie，其中没有 Lumaro 在这台电脑上的页面。",
    "请公司的管理员把 127.0.0.1 和 [*.]localhost 加入 CookiesAllowedForUrls，或安装另一种浏览器（Chrome、Edge 或 Chromium）后重试。",
  ],
  DESKTOP_BROWSER_FAILED: ["显示窗口的浏览器没有成功启动。", "更新或重新安装浏览器，重启电脑后重试。"],
  DESKTOP_NO_DISPLAY: ["没有可以显示窗口的桌面。", "登录图形桌面后在那里启动；通过远程终端启动时，先设置 DISPLAY。"],
  DESKTOP_INSTANCE_UNREACHABLE: [
    "Lumaro 已经在运行，但这次启动无法与它联系，多半因为它是以管理员身份启动的。",
    "先退出正在运行的 Lumaro，再像平常一样启动。",
  ],
} as const satisfies Partial<Record<DesktopErrorCode, readonly [cause: string, action: string]>>;

/** What to tell the person while a browser starts so slowly that it may have hung. */
export const SLOW_BROWSER = `Lumaro 还在等待浏览器

显示窗口的浏览器还没有响应。电脑刚开机或很忙时，请再等一会儿。
如果窗口一直没有出现，请重启电脑，或安装另一种浏览器（Chrome、Edge 或 Chromium）后重试。`;

/** Shows a page in the person's own browser, which works even if programs may not control that browser. */
export async function showWithoutWindow({ paths, system }: DesktopApp, text: string): Promise<void> {
  const { DISPLAY, WAYLAND_DISPLAY } = process.env;
  // Without a desktop, the system would start a browser in the terminal.
  if (process.platform === "linux" && !DISPLAY && !WAYLAND_DISPLAY) return;
  await system.openPath(writePage(paths, failurePage(text)));
}

/** Writes the page to the program's data, or to a temporary folder if the start has failed because of that data. */
function writePage({ userData, temp }: AppPaths, html: string): string {
  const writeTo = (folder: string) => {
    const page = join(folder, "start-failed.html");
    writeFileSync(page, html);
    return page;
  };
  try {
    return writeTo(userData);
  } catch {
    return writeTo(mkdtempSync(join(temp, "lumaro-")));
  }
}

function failurePage(text: string): string {
  const escaped = text.replaceAll("&", "&amp;").replaceAll("<", "&lt;");
  return `<!doctype html>
<html lang="zh-CN">
<meta charset="utf-8">
<title>${escaped.replace(/\n.*/s, "")}</title>
<style>
  :root { color-scheme: light dark; font: 16px/1.7 system-ui, "Microsoft YaHei", "PingFang SC", sans-serif; }
  main { max-width: 42rem; margin: 12vh auto; padding: 0 1.5rem; white-space: pre-wrap; overflow-wrap: anywhere; }
  main::first-line { font-size: 1.5rem; font-weight: 600; }
</style>
<main>${escaped}</main>
</html>
`;
}
