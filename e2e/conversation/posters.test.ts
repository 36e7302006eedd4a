import { expect, test } from "vitest";
import { TINY_PNG } from "../../pptx-runtime/testing/index.ts";
import { draftAttachments, interceptRequests, startChat, uploadsEnded } from "../driver/index.ts";
import { testHome } from "../driver/test-home.ts";

test("a poster is asked for by its style, its shape and a template, whose pictures go with it", async () => {
  const chat = await startChat(testHome());
  const { page, window, editor, model } = chat;
  const button = (name: string) => page.getByRole("button", { name, exact: true });
  await window.route("**/api/web-file", (route) =>
    route.fulfill({
      json: { state: "here", mediaType: "image/png", contentBase64: Buffer.from(TINY_PNG).toString("base64") },
    }),
  );
  const template = {
    id: "campus",
    title: "校园招聘",
    summary: "岗位和要求",
    prompt: "做一张校招海报，招{{产品经理}}。",
    skills: [],
    agents: [],
    tags: [],
    products: [],
    referenceImages: ["https://pictures.example.com/1.png"],
  };
  await window.route(/api\/inspiration\/templates\?category=/, (route) =>
    route.fulfill({ json: { data: { templates: [template], total: 1 } } }),
  );
  await interceptRequests(chat);
  await button("创意海报").click();
  await button("风格").click();
  await button("像素风").click();
  await button("比例").click();
  await button("9:16").click();
  await window.keyboard.type("年会");
  await editor.getByText("年会").waitFor();
  await button("模板").click();
  await button("校园招聘").click();
  await editor.getByText("做一张校招海报").waitFor();
  await draftAttachments(chat).filter({ hasText: "校园招聘-参考图1.png" }).waitFor();
  await uploadsEnded(chat);
  model.script({ text: "好的。" });
  await button("发送").click();
  await chat.replies.getByText("好的。").waitFor();
  expect(model.requests[0]?.userTexts.at(-1)).toMatch(/校招海报，招产品经理.*\n风格：像素风，比例：9:16/s);
  expect(model.requests[0]?.images).toHaveLength(1);
});
