import { defineMessages } from "../../../../ui-kit/index.ts";

export const t = defineMessages({
  title: ["选择文件夹", "Choose a folder"],
  path: ["当前位置", "Where you are"],
  folders: ["文件夹", "Folders"],
  myComputer: ["我的电脑", "My computer"],
  project: ["当前项目", "Current project"],
  home: ["主目录", "Home"],
  none: ["这里没有文件夹", "There are no folders here"],
  loading: ["加载中…", "Loading…"],
  fellBack: ["配置路径不可用，已切换到主目录", "The folder that was set can't be reached, so this is your home folder"],
  failed: ["无法打开这个文件夹", "This folder can't be opened"],
  show: ["在文件管理器中查看", "Show in the file manager"],
  cancel: ["取消", "Cancel"],
  confirm: ["确定", "OK"],
});
