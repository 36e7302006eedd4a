import { expect, test } from "vitest";
import { textBox } from "../../pptx-runtime/mcp/testing/decks.ts";
import { deferred } from "../../shared/index.ts";
import { answerDialog, Chat, editorInPanel, fileCards, startChat, startLauncher } from "../driver/index.ts";
import { testHome } from "../driver/test-home.ts";

test.each([
  ["全部保存", 1, 0],
  ["全部放弃", 0, 1],
])(
  "if people quit while an agent finishes its deck and choose %s, the answer mentions it",
  async (choice, cards, notices) => {
    const chat = await startChat(testHome());
    const create = { name: "open_pptx", input: { workingPath: "output/新品.pptx", createIfMissing: true } };
    const page = { name: "append_slide", input: { ops: [textBox("市场")], unit: "px" } };
    const answer = deferred<void>();
    chat.model.script({ toolCalls: [create, page] }, { text: "做好了", hold: answer.promise });
    await chat.send("做份演示");
    await editorInPanel(chat.launcher, "新品.pptx");
    await expect.poll(() => chat.model.requests.length).toBe(2);
    chat.launcher.program.requestQuit();
    await chat.window.getByText("退出正在等待演示文稿操作结束。").waitFor();
    answer.resolve();
    // The question about the running agent disappears when the agent is done. This answers the next one.
    await answerDialog(chat.window, choice);
    const { program } = chat.launcher;
    expect(await program.exited).toBe(0);

    const again = new Chat(await startLauncher(program.home, { env: program.env }), chat.model);
    await again.open("做份演示");
    await again.list.getByText("做好了").waitFor();
    const said = () =>
      Promise.all(
        [
          fileCards(again),
          ...["未保存的修改没有保留", "未能自动保存", "进行中请求已中断"].map((text) => again.list.getByText(text)),
        ].map((one) => one.count()),
      );
    await expect.poll(said).toEqual([cards, notices, 0, 0]);
  },
);
