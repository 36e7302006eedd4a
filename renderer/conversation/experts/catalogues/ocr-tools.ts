export const OCR_TOOLS = [
  {
    id: "general-text",
    title: "通用文字识别",
    description:
      "识别图片上的文字信息，以JSON格式返回识别的文字和坐标。支持扫描文件、电子文档、书籍、票据和表单等多种场景的文字识别。",
  },
  {
    id: "smart-document-recognizer",
    title: "智能文档解析",
    description:
      "对证件、票据、表单等多版式文档进行文字识别、版面分析、键值对提取以及表格识别等任务，并以json格式返回识别的结构化结果。",
  },
] as const;

type OcrToolId = (typeof OCR_TOOLS)[number]["id"];
export type OcrSelection = Readonly<Record<OcrToolId, boolean>>;

export const NO_OCR_TOOLS: OcrSelection = { "general-text": false, "smart-document-recognizer": false };

export function ocrToolTitle(id: string): string {
  return OCR_TOOLS.find((tool) => tool.id === id)?.title ?? "";
}

export function selectedOcrTools(selection: OcrSelection): OcrToolId[] {
  return OCR_TOOLS.map(({ id }) => id).filter((id) => selection[id]);
}

export function allOcrToolsSelected(selection: OcrSelection): boolean {
  return OCR_TOOLS.every(({ id }) => selection[id]);
}
