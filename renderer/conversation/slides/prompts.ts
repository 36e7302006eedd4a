/** Builds the instructions for agents that accompany requests from an editor. */
import type { SelectionEdit } from "../../../shared/surfaces/index.ts";

export function buildSelectionEditPrompt(documentId: string, edit: SelectionEdit): string {
  const refs = edit.selectedRefs.map(({ sourceId, toolId }) => ({ sourceId, toolId }));
  const selection =
    refs.length > 0
      ? `选中元素映射：${JSON.stringify(refs)}。sourceId 是编辑器选区 ID，可在 read_slide(detail:"state") 中核对；toolId 是 read_slide(detail:"elements") 和脚本中的元素 ID，执行编辑时使用 toolId。`
      : `选中元素 ID：${JSON.stringify(edit.selectedIds)}。`;
  return `用户要求编辑当前绑定 PPT 的选区。文稿 ID：${documentId}；页码：${edit.slideIndex + 1}；${selection}只修改这些元素，执行前核对文稿和元素；无法定位时停止并说明原因，不得扩大到整页或整份文稿。
用户指令：${edit.instruction}`;
}

export function buildFactCheckPrompt(documentId: string): string {
  return `用户要求核查当前绑定 PPT 的事实和数据。文稿 ID：${documentId}。逐页阅读，按页码列出有误、前后矛盾或可能过时的内容，说明依据和建议的改法；无法核实的内容如实标明。不要修改文稿。`;
}

export function buildPresetPrompt(prompt: string, slideIndex: number): string {
  return `用户正在查看当前绑定 PPT 的第 ${slideIndex + 1} 页。\n用户指令：${prompt}`;
}
