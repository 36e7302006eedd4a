/**
 * The names of all tools for agents, with their labels and icons in a conversation. Definitions of tools take their
 * names from here, so every tool has a label. Entries of removed tools are kept, since old replies still refer to them.
 */
import type { XlsxToolName } from "../workbook/index.ts";
import { OFFICE_EXCEL_NATIVE_MUTATION_TOOLS, OFFICE_EXCEL_NATIVE_TOOLS } from "./native-excel.ts";

export { TELLS_CHANGES, UNCHANGED } from "./answers.ts";

const shown = <Icon extends string>(icon: Icon, zh: string, en: string) => ({ icon, label: [zh, en] }) as const;

const openDeck = shown("fileSlides", "打开演示文稿", "Open a presentation");
const readDeck = shown("reading", "阅读演示文稿", "Read the presentation");
const compose = shown("newSlide", "生成幻灯片", "Compose slides");
const editDeck = shown("slide", "编辑幻灯片", "Edit slides");
const checkDeck = shown("eye", "检查幻灯片", "Check slides");
const readWorkbook = shown("reading", "查看工作簿", "Read the workbook");
const lookUp = shown("search", "查阅编辑说明", "Look up how to edit");
const changeSchedule = shown("calendar", "设置定时任务", "Change scheduled tasks");

type ShownTool = ReturnType<typeof shown>;

/** Tools for an open document, which agents only get while one is open. */
const WORKBOOK_TOOLS = {
  open_xlsx: shown("fileSheet", "打开工作簿", "Open a workbook"),
  save_xlsx: shown("save", "保存工作簿", "Save the workbook"),
  get_workbook_context: readWorkbook,
  read_range: readWorkbook,
  read_formats: readWorkbook,
  read_sheet_features: readWorkbook,
  read_cells: readWorkbook,
  find_cells: readWorkbook,
  aggregate_range: readWorkbook,
  trace_precedents: readWorkbook,
  trace_dependents: readWorkbook,
  select_range: readWorkbook,
  propose_operations: shown("fileSheet", "编辑工作簿", "Edit the workbook"),
  load_guide: lookUp,
} satisfies Readonly<Record<XlsxToolName, ShownTool> & Record<string, ShownTool>>;

const DECK_TOOLS = {
  open_pptx: openDeck,
  switch_file: openDeck,
  save_pptx: shown("save", "保存演示文稿", "Save the presentation"),
  get_deck_outline: readDeck,
  read_slide: readDeck,
  read_template_structure: readDeck,
  describe_ops: lookUp,
  get_native_capabilities: lookUp,
  show_more_deck_tools: lookUp,
  compose_deck: compose,
  compose_slide: compose,
  append_slide: compose,
  prepare_slide_shell: compose,
  check_layout: checkDeck,
  check_native_contract: checkDeck,
  render_slide: checkDeck,
  snapshot_slide: checkDeck,
  suggest_font_size: checkDeck,
  undo: shown("undo", "撤销", "Undo"),
  redo: shown("redo", "重做", "Redo"),
  list_ai_snapshots: shown("history", "查看历史版本", "Look up earlier versions"),
  restore_ai_snapshot: shown("history", "恢复历史版本", "Go back to an earlier version"),
  add_chart_to_slide: editDeck,
  add_table_to_slide: editDeck,
  apply_ops: editDeck,
  apply_semantic_theme: editDeck,
  batch_add_label: editDeck,
  batch_replace_text: editDeck,
  create_template_family: editDeck,
  delete_slide: editDeck,
  duplicate_slide: editDeck,
  execute_slide_script: editDeck,
  find_replace_display_text: editDeck,
  insert_web_image: editDeck,
  install_template: editDeck,
  light_cleanup_slides: editDeck,
  move_slide: editDeck,
  normalize_title_style: editDeck,
  organize_deck_sections: editDeck,
  reflow_cards: editDeck,
  refresh_executive_style: editDeck,
  register_asset: editDeck,
  register_media: editDeck,
  replace_image: editDeck,
  replace_text: editDeck,
  replace_text_with_reflow: editDeck,
} satisfies Readonly<Record<string, ShownTool>>;

export const AGENT_TOOLS = {
  list_files: shown("folder", "查看文件列表", "List files"),
  read_file: shown("fileText", "读取文件", "Read a file"),
  write_file: shown("newFile", "写入文件", "Write a file"),
  edit_file: shown("edit", "修改文件", "Edit a file"),
  send_file_to_user: shown("download", "交付文件", "Deliver files"),
  annotate_report: shown("quote", "标注来源与推理", "Attach sources and reasoning"),
  rewrite_report_selection: shown("magic", "改写所选内容", "Rewrite the selection"),
  create_site: shown("globe", "新建网页", "Begin a web page"),
  list_sites: shown("globe", "查看我的网页", "List web pages"),
  release_site: shown("globe", "发布到我的网页", "Release the web page"),
  web_search: shown("globe", "联网搜索", "Search the web"),
  read_skill: shown("skill", "查阅技能", "Read a skill"),
  list_scheduled_tasks: shown("calendar", "查看定时任务", "List scheduled tasks"),
  create_scheduled_task: changeSchedule,
  update_scheduled_task: changeSchedule,
  delete_scheduled_task: changeSchedule,
  ask_user_question: shown("help", "向你提问", "Ask you"),
  update_tasks: shown("task", "更新任务清单", "Update the plan"),
  assign_tasks: shown("users", "分派任务", "Assign tasks"),
  message_team: shown("comments", "告知队友", "Tell teammates"),
  connect_service: shown("plug", "连接服务", "Connect a service"),
  show_connector_tools: shown("plug", "查看连接器的工具", "Look up a service's tools"),
  propose_outline: shown("outline", "拟定大纲", "Draft an outline"),
  ...WORKBOOK_TOOLS,
  ...DECK_TOOLS,
} satisfies Readonly<Record<string, ShownTool>>;

const readExcel = shown("reading", "查看 Excel 中的工作簿", "Read the workbook in Excel");
const editExcel = shown("fileSheet", "编辑 Excel 中的工作簿", "Edit the workbook in Excel");
const editing: ReadonlySet<string> = new Set(OFFICE_EXCEL_NATIVE_MUTATION_TOOLS);

/** Tools of agents in other programs, whose replies are also shown in conversations. */
export const TOOLS_ELSEWHERE: Readonly<Record<string, ShownTool>> = Object.fromEntries(
  OFFICE_EXCEL_NATIVE_TOOLS.map((name) => [name, editing.has(name) ? editExcel : readExcel]),
);

export type AgentToolName = keyof typeof AGENT_TOOLS;

/** The kind of document that a tool works on. */
export function documentOfTool(name: string): "presentation" | "workbook" | undefined {
  if (Object.hasOwn(DECK_TOOLS, name)) return "presentation";
  return Object.hasOwn(WORKBOOK_TOOLS, name) ? "workbook" : undefined;
}
