import { isOneOf } from "../../../../shared/index.ts";
import { defineMessages } from "../../../ui-kit/index.ts";

export const t = defineMessages({
  all: ["全部", "All"],
  own: ["我的", "Mine"],
  builtIn: ["内置", "Built in"],
  search: ["搜索技能", "Search skills"],
  add: ["添加技能", "Add a skill"],
  loadFailed: ["技能列表加载失败", "The skills could not be loaded"],
  retry: ["重试", "Try again"],
  noneOwn: ["还没有自己的技能", "No skills of your own yet"],
  noneOwnText: [
    "把常做的工作写成 SKILL.md，添加后助手就会照着做。",
    "Write down how a kind of work is done in a SKILL.md, and agents will follow it.",
  ],
  none: ["暂无技能", "No skills"],

  enable: ["启用技能“{name}”", "Use the skill {name}"],
  enabled: ["启用", "On"],
  use: ["使用", "Use"],
  delete: ["删除", "Delete"],
  noDescription: ["暂无描述", "No description"],
  changeFailed: ["设置未能保存", "The change was not saved"],
  deleteTitle: ["确认删除技能", "Delete this skill?"],
  deleteText: [
    "确定要删除技能“{name}”吗？它的全部文件会一并删除，且不可恢复。",
    "{name} is deleted with all its files, and can't be brought back.",
  ],
  deleted: ["技能“{name}”已删除", "{name} was deleted"],
  deleteFailed: ["删除失败", "Not deleted"],

  loading: ["加载中...", "Loading..."],
  gone: ["未安装", "Not installed"],
  off: ["已停用", "Off"],
  take: ["移除技能“{name}”", "Take {name} away"],

  missing: ["技能不存在或已被删除", "This skill does not exist, or was deleted"],
  toList: ["返回技能列表", "Back to the skills"],
  source: ["来源", "Source"],
  category: ["分类", "Category"],
  otherCategory: ["其他", "Other"],
  author: ["作者", "Author"],
  version: ["版本", "Version"],
  files: ["文件", "Files"],
  fileFailed: ["文件读取失败", "The file could not be read"],
  notText: ["这个文件不是文本，无法在这里查看", "This file is no text, and can't be shown here"],
  emptyFile: ["文件没有内容", "The file is empty"],
  reading: ["阅读", "Read"],
  sourceText: ["源码", "Source"],
  view: ["显示方式", "Shown as"],
});

const sources = defineMessages({
  vevizura: ["技能广场（VevizUra）", "Skill market (VevizUra)"],
  local: ["本地上传", "Uploaded"],
  "built-in": ["内置", "Built in"],
});

const SOURCES = ["vevizura", "local", "built-in"] as const;

/** The name of a skill's source. For an unknown source, that is its id. */
export function skillSourceLabel(source: string): string {
  return isOneOf(source, SOURCES) ? sources[source]() : source;
}
