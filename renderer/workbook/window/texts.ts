import { defineMessages } from "../../ui-kit/index.ts";

export const t = defineMessages({
  appBridgeUnavailable: ["无法连接到程序，请重新打开这个窗口", "The program can't be reached. Open this window again"],
  appOpened: ["已打开", "Opened"],
  appOpenedOld: [
    "已打开。这是旧版格式的文件：原文件不变，保存时会另存为新格式",
    "Opened. Its format is an old one: the file stays as it is, and is saved in the new format",
  ],
  appOpenCanceled: ["已取消打开", "Nothing was opened"],
  appOpenFailed: ["无法打开工作簿", "The workbook could not be opened"],
  untitled: ["未命名工作簿", "Untitled workbook"],
  recovered: ["{name}（已恢复）", "{name} (recovered)"],
  unsaved: ["有未保存的更改", "Unsaved changes"],
  refusedEntry: ["此单元格不能输入这个内容", "This cell doesn't take that entry"],
  ok: ["确定", "OK"],
  formulaWaysOut: [
    "改好后再按回车，或按 Esc 取消。要输入文字，请在最前面加英文单引号（'）",
    "Correct it and press Enter, or Esc to leave it. For a text, put an apostrophe (') in front",
  ],
  opening: ["正在打开…", "Opening…"],
  loading: ["正在读取其余内容", "Reading the rest"],
  saving: ["正在保存", "Saving"],
  stop: ["停止", "Stop"],
  appLoadStopped: [
    "已停止读取。现在只读取看得到的部分；要排序或筛选整个列表，请重新打开文件",
    "Reading was stopped. Only what is in sight is read now. To sort or filter whole lists, open the file again",
  ],
  appLoadNeeded: [
    "工作簿已有更改，需要读完其余内容",
    "The workbook has been changed, so the rest of it has to be read",
  ],
});
