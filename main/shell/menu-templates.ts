/** The menu bar on macOS. Every label is set explicitly, so that the system's language has no influence. */
import type { ApplicationMenuItem } from "@quorvel/desktop";
import type { UiLanguage } from "../../shared/index.ts";

export function buildMacMenuTemplate(locale: UiLanguage, restart: () => void): ApplicationMenuItem[] {
  const label = (zh: string, en: string) => ({ label: { zh, en }[locale] });
  const role = (name: string, zh: string, en: string) => ({ ...label(zh, en), role: name });
  const text = (selector: string, zh: string, en: string) => ({ ...label(zh, en), selector });
  const check = (selector: string, zh: string, en: string) => ({
    ...text(selector, zh, en),
    isCheckItem: true as const,
  });
  const menu = (zh: string, en: string, submenu: ApplicationMenuItem[]) => ({ ...label(zh, en), submenu });
  return [
    menu("Lumaro", "Lumaro", [
      role("about", "关于 Lumaro", "About Lumaro"),
      "separator",
      role("services", "服务", "Services"),
      "separator",
      role("hide", "隐藏 Lumaro", "Hide Lumaro"),
      role("hide-others", "隐藏其他", "Hide Others"),
      role("show-all", "显示全部", "Show All"),
      "separator",
      role("quit", "退出 Lumaro", "Quit Lumaro"),
    ]),
    menu("编辑", "Edit", [
      role("undo", "撤销", "Undo"),
      role("redo", "重做", "Redo"),
      "separator",
      role("cut", "剪切", "Cut"),
      role("copy", "复制", "Copy"),
      role("paste", "粘贴", "Paste"),
      role("paste-and-match-style", "粘贴并匹配样式", "Paste and Match Style"),
      role("delete", "删除", "Delete"),
      role("select-all", "全选", "Select All"),
      "separator",
      menu("替换", "Substitutions", [
        check("toggleSmartInsertDelete:", "智能复制/粘贴", "Smart Copy/Paste"),
        check("toggleSmartQuotes:", "智能引号", "Smart Quotes"),
        check("toggleSmartDashes:", "智能破折号", "Smart Dashes"),
        check("toggleAutomaticLinkDetection:", "智能链接", "Smart Links"),
        check("toggleAutomaticTextReplacement:", "文本替换", "Text Replacement"),
      ]),
      menu("转换", "Transformations", [
        text("uppercaseWord:", "转为大写", "Make Upper Case"),
        text("lowercaseWord:", "转为小写", "Make Lower Case"),
        text("capitalizeWord:", "首字母大写", "Capitalize"),
      ]),
      menu("语音", "Speech", [
        text("startSpeaking:", "开始朗读", "Start Speaking"),
        text("stopSpeaking:", "停止朗读", "Stop Speaking"),
      ]),
      "separator",
      text("startDictation:", "开始听写…", "Start Dictation…"),
      text("orderFrontCharacterPalette:", "表情与符号", "Emoji & Symbols"),
    ]),
    menu("视图", "View", [
      role("reload", "重新加载", "Reload"),
      role("force-reload", "强制重新加载", "Force Reload"),
      role("developer-tools", "开发者工具", "Toggle Developer Tools"),
      "separator",
      role("reset-zoom", "重置缩放", "Actual Size"),
      role("zoom-in", "放大", "Zoom In"),
      role("zoom-out", "缩小", "Zoom Out"),
      "separator",
      role("full-screen", "切换全屏", "Toggle Full Screen"),
    ]),
    menu("窗口", "Window", [
      role("minimize", "最小化", "Minimize"),
      role("zoom-window", "缩放", "Zoom"),
      "separator",
      role("all-to-front", "前置全部窗口", "Bring All to Front"),
    ]),
    menu("帮助", "Help", [{ ...label("重启应用", "Restart App"), onClick: restart }]),
  ];
}
