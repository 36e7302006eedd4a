import { expect, test } from "vitest";
import { restoreAttachments, takeAttachments } from "./draft.ts";

test("when a message is edited again, only attachments that can be sent are restored", () => {
  const at = (url: string) => ({ type: "file", url, fileName: "plan.pdf" }) as const;
  const uploaded = at("/api/files/1/plan.pdf");
  restoreAttachments("draft", [at("/home/ann/plan.pdf"), uploaded, at("/api/workspace/download?path=plan.pdf")]);
  expect(takeAttachments("draft")).toEqual([uploaded]);
});
