import { expect, test } from "vitest";
import type { AgentMessage } from "../../ai-core/index.ts";
import { exchangeStarts } from "./exchange-starts.ts";

const user = (text: string): AgentMessage => ({ role: "user", text });
const answer: AgentMessage = { role: "assistant", text: "继续" };

test.each<[string, AgentMessage[], string[][], (number | undefined)[]]>([
  [
    "a question that was also added",
    [user("继续"), answer, user("继续"), answer, user("继续"), answer],
    [["继续", "继续"], ["继续"]],
    [0, 4],
  ],
  [
    "files alone, and notes",
    [user("[Attached files]\n- a"), answer, user("看看\n\n[Open deck]"), answer],
    [[""], ["看看 "]],
    [0, 2],
  ],
  ["what is in the summary", [user("(summary) 甲"), answer, user("乙"), answer], [["甲"], ["乙"]], [undefined, 2]],
  ["a question that only begins alike", [user("继续写"), answer], [["继续"]], [undefined]],
])("the start of each exchange is found in the transcript: %s", (_, transcript, said, starts) => {
  expect(exchangeStarts(transcript, said)).toEqual(starts);
});
