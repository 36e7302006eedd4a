import { expect, test } from "vitest";
import { noticed, startChat } from "../driver/index.ts";
import { testHome } from "../driver/test-home.ts";
import { askBackend } from "./behind-the-page.ts";

test("a request names a skill, is polished, brought back and polished again, and asks for slides in a style", async () => {
  const chat = await startChat(testHome());
  const { window, page, editor, model } = chat;
  const keys = window.keyboard;
  const button = (name: string) => page.getByRole("button", { name, exact: true });
  const holds = (text: string) => expect.poll(() => editor.textContent()).toBe(text);
  const [skill] = (await askBackend(page, "skills", {})).skills;
  const { name = "", displayName = "" } = skill ?? {};

  await editor.click();
  await keys.insertText("/");
  await page.getByRole("option", { name: displayName }).click();
  await holds(`${displayName} `);
  await keys.insertText("写个总结");
  const more = chat.scriptStream({ text: "写一份总结，" });
  await button("润色提示词").click();
  await holds(`${displayName} 写一份总结，`);
  await button("停止润色").click();
  await holds(`${displayName} 写个总结`);
  more.end();
  const other = chat.scriptStream({ text: "写一份" });
  await button("润色提示词").click();
  await holds(`${displayName} 写一份`);
  // A quick action that is chosen while the text is being polished is added to the person's own text.
  await button("文档报告").click();
  await holds(`文档报告× ${displayName} 写个总结`);
  other.end();
  await button("移除 文档报告").click();
  await holds(`${displayName} 写个总结`);

  model.script({ text: "写一份本周工作的总结。" });
  await button("润色提示词").click();
  await button("恢复原文").waitFor();
  await holds(`${displayName} 写一份本周工作的总结。`);
  // The focus has returned to the editor.
  await keys.press("ControlOrMeta+z");
  await holds(`${displayName} 写个总结`);
  model.script({ status: 500 });
  await button("润色提示词").click();
  await noticed(page, "润色失败");
  await holds(`${displayName} 写个总结`);

  model.requests.length = 0;
  await chat.editor.press("End");
  model.script({ text: "写好了。" });
  await keys.press("Enter");
  await chat.replies.getByText("写好了。").waitFor();
  await chat.idle();
  expect(model.requests[0]?.userTexts[0]).toMatch(
    new RegExp(`^\\[\\[skill:${name}\\]\\] 写个总结.*Skill ${name}`, "s"),
  );
  await chat.questions.getByText(displayName, { exact: true }).waitFor();

  await chat.goHome();
  await button("幻灯片").click();
  await button("风格").click();
  await button("石墨").click();
  await button("文档报告").click();
  await button("幻灯片").click();
  // The style was removed together with the presentation's chip.
  await button("风格").click();
  await button("青玉").click();
  await button("引导制作").click();
  await button("工作汇报").click();
  model.requests.length = 0;
  model.script({ text: "先确认两点。" });
  await button("发送").click();
  await chat.replies.getByText("先确认两点。").waitFor();
  expect(model.requests[0]?.userTexts[0]).toMatch(/为公司管理层做一份.*open_pptx.*guided/s);
  const { threads } = await askBackend(page, "listThreads", {});
  expect(threads[0]).toMatchObject({ title: expect.stringMatching(/^为公司管理层/), slideStyle: "jade" });

  await chat.idle();
  await chat.questions.getByRole("button", { name: "编辑" }).click();
  await chat.page.getByRole("button", { name: "引导制作", pressed: true }).waitFor();
});
