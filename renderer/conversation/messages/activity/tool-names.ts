import { defineMessages, type IconName } from "../../../ui-kit/index.ts";

const t = defineMessages({
  list: ["查看文件列表", "List files"],
  read: ["读取文件", "Read a file"],
  write: ["写入文件", "Write a file"],
  edit: ["修改文件", "Edit a file"],
  deliver: ["交付文件", "Deliver files"],
  annotate: ["标注来源与推理", "Attach sources and reasoning"],
  rewrite: ["改写所选内容", "Rewrite the selection"],
  beginSite: ["新建网页", "Begin a web page"],
  listSites: ["查看我的网页", "List web pages"],
  releaseSite: ["发布到我的网页", "Release the web page"],
  readSkill: ["查阅技能", "Read a skill"],
  readTasks: ["查看定时任务", "List scheduled tasks"],
  changeTasks: ["设置定时任务", "Change scheduled tasks"],
  ask: ["向你提问", "Ask you"],
  plan: ["更新任务清单", "Update the plan"],
  assign: ["分派任务", "Assign tasks"],
  message: ["告知队友", "Tell teammates"],
  proposeOutline: ["拟定大纲", "Draft an outline"],
  openDeck: ["打开演示文稿", "Open a presentation"],
  saveDeck: ["保存演示文稿", "Save the presentation"],
  readDeck: ["阅读演示文稿", "Read the presentation"],
  compose: ["生成幻灯片", "Compose slides"],
  check: ["检查幻灯片", "Check slides"],
  editDeck: ["编辑幻灯片", "Edit slides"],
  openWorkbook: ["打开工作簿", "Open a workbook"],
  saveWorkbook: ["保存工作簿", "Save the workbook"],
  readWorkbook: ["查看工作簿", "Read the workbook"],
  editWorkbook: ["编辑工作簿", "Edit the workbook"],
  services: ["查看连接器的工具", "Look up a service's tools"],
  lookUp: ["查阅编辑说明", "Look up how to edit"],
});

/** The first that matches a tool's name holds. */
const TOOLS: readonly (readonly [pattern: RegExp, name: () => string, icon: IconName])[] = [
  [/^list_files$/, t.list, "folder"],
  [/^read_file$/, t.read, "fileText"],
  [/^write_file$/, t.write, "newFile"],
  [/^edit_file$/, t.edit, "edit"],
  [/^send_file_to_user$/, t.deliver, "download"],
  [/^annotate_report$/, t.annotate, "quote"],
  [/^rewrite_report_selection$/, t.rewrite, "magic"],
  [/^create_site$/, t.beginSite, "globe"],
  [/^list_sites$/, t.listSites, "globe"],
  [/^release_site$/, t.releaseSite, "globe"],
  [/^read_skill$/, t.readSkill, "skill"],
  [/^list_scheduled_tasks$/, t.readTasks, "calendar"],
  [/_scheduled_task$/, t.changeTasks, "calendar"],
  [/^ask_user_question$/, t.ask, "help"],
  [/^update_tasks$/, t.plan, "task"],
  [/^assign_tasks$/, t.assign, "users"],
  [/^message_team$/, t.message, "comments"],
  [/^show_connector_tools$/, t.services, "plug"],
  [/^propose_outline$/, t.proposeOutline, "outline"],
  [/^open_xlsx$/, t.openWorkbook, "fileSheet"],
  [/^save_xlsx$/, t.saveWorkbook, "save"],
  [
    /^(get_workbook_context|read_(range|formats|sheet_features|cells)|find_cells|select_range)$/,
    t.readWorkbook,
    "reading",
  ],
  [/^(aggregate_range|trace_(precedents|dependents))$/, t.readWorkbook, "reading"],
  [/^propose_operations$/, t.editWorkbook, "fileSheet"],
  [/^(open_pptx|switch_file)$/, t.openDeck, "fileSlides"],
  [/^save_pptx$/, t.saveDeck, "save"],
  [/^(get_deck_outline|read_slide|read_template_structure)$/, t.readDeck, "reading"],
  [/^(describe_ops|get_native_capabilities|load_guide|show_more_deck_tools)$/, t.lookUp, "search"],
  [/^(compose_deck|compose_slide|append_slide|prepare_slide_shell)$/, t.compose, "newSlide"],
  [/^(check_layout|check_native_contract|render_slide|snapshot_slide|suggest_font_size)$/, t.check, "eye"],
  [
    /slide|deck|replace_(text|image|display)|^(apply_|insert_web_image|batch_|reflow_|register_)|_(style|template(_family)?)$/,
    t.editDeck,
    "slide",
  ],
];

/** A tool that the page doesn't know goes by its own name. One of a connector has a title, but in old replies. */
export function describeTool(tool: string, title?: string): { name: string; icon: IconName } {
  const [, service, name] = /^(.+?)__(.+)$/.exec(tool) ?? [];
  if (service) return { name: title ?? `${service} · ${name}`, icon: "plug" };
  const [, label, icon = "tool"] = TOOLS.find(([pattern]) => pattern.test(tool)) ?? [];
  return { name: label?.() ?? tool, icon };
}
