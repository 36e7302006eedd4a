/** Refuses requests to an AI, since the view of a workbook has none of its own. Nothing is sent. */
import type { WorkbookBridge } from "../../shared/workbook/index.ts";

const refusal = (name: string) => async (): Promise<never> => {
  throw new Error(`XLSX_AI_UNSUPPORTED: ${name}`);
};

export const refusedAi = {
  getAiSettings: refusal("getAiSettings"),
  setAiSettings: refusal("setAiSettings"),
  aiChat: refusal("aiChat"),
  aiStream: refusal("aiStream"),
  cancelAiStream: refusal("cancelAiStream"),
  getAiToolStatus: refusal("getAiToolStatus"),
  loginAiTool: refusal("loginAiTool"),
  webSearch: refusal("webSearch"),
  imageSearch: refusal("imageSearch"),
  generateImage: refusal("generateImage"),
  onAiStream: () => () => {},
} satisfies Partial<WorkbookBridge>;
