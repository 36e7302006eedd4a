/** The tools by which agents read the text in pictures, in editions whose cloud has them. */
import { callBackend } from "../backend-access/index.ts";
import { createSetting } from "./setting.ts";
import { t } from "./texts.ts";

export const OCR_TOOLS = [
  { id: "general-text", title: t.generalText, description: t.generalTextDetails },
  { id: "smart-document-recognizer", title: t.smartDocument, description: t.smartDocumentDetails },
] as const;

type OcrToolId = (typeof OCR_TOOLS)[number]["id"];
type OcrSelection = Readonly<Record<OcrToolId, boolean>>;

export const NO_OCR_TOOLS: OcrSelection = { "general-text": false, "smart-document-recognizer": false };

export function ocrToolTitle(id: string): string {
  return OCR_TOOLS.find((tool) => tool.id === id)?.title() ?? "";
}

export function selectedOcrTools(selection: OcrSelection): OcrToolId[] {
  return OCR_TOOLS.map(({ id }) => id).filter((id) => selection[id]);
}

export function allOcrToolsSelected(selection: OcrSelection): boolean {
  return OCR_TOOLS.every(({ id }) => selection[id]);
}

/** The selection as it was last read. */
let known = NO_OCR_TOOLS;

async function readSelection(): Promise<OcrSelection> {
  const { toolStatus } = await callBackend("ocrTools");
  known = { ...NO_OCR_TOOLS, ...toolStatus };
  return known;
}

/** Which tools agents may use. Only what the person changes is sent, since the rest may have changed elsewhere. */
export const ocrTools = createSetting<OcrSelection>({
  read: readSelection,
  async write(wanted) {
    const opened = selectedOcrTools(wanted).filter((id) => !known[id]);
    const closed = selectedOcrTools(known).filter((id) => !wanted[id]);
    if (opened.length > 0) await callBackend("openOcrTools", { body: { toolIds: opened } });
    if (closed.length > 0) await callBackend("closeOcrTools", { body: { toolIds: closed } });
    return readSelection();
  },
});
