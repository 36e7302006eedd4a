/** A reply that is being read aloud, and a message that is being dictated. */
import { addDictation, offerSpeech, plugInMicrophone, startChat } from "../driver/index.ts";
import { bySettings, type Walk } from "./camera.ts";

export const walk: Walk = async (home, camera) => {
  const chat = await startChat(home, addDictation(home, ["帮我写一份周报，", "分三部分。"]));
  const { page } = chat;
  const button = (name: string) => page.getByRole("button", { name, exact: true });
  await plugInMicrophone(chat);
  await button("语音输入").click();
  await page.getByText("我在听...").waitFor();
  await camera.takeMain(chat, "dictation", bySettings);

  await chat.ask("总结第三季度", { text: "## 结论\n\n收入增长 **12%**，其中华东贡献了一半。" });
  await offerSpeech(chat, 120);
  await button("朗读").click();
  await page.getByText("正在朗读回复").waitFor();
  await camera.take(chat, "one-reply");
  await button("停止朗读").last().click();
  await button("语音模式").click();
  await camera.take(chat, "waiting");
  await chat.ask("再说说华东", { text: "华东的增长来自三家新客户。" });
  await page.getByText("正在朗读回复").waitFor();
  await camera.takeMain(chat, "mode", bySettings);
};
