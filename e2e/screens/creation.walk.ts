/** The forms for posters and pieces of music. Music needs a cloud, which is simulated here. */
import { offerFeatures, resizeWindow, startChat } from "../driver/index.ts";
import { bySettings, type Walk } from "./camera.ts";

const song = (id: string, title: string) => ({
  id,
  title,
  summary: "副歌好记，适合合唱",
  prompt: "",
  skills: [],
  agents: [],
  tags: ["音乐生成"],
  products: [],
  previewUrl: `/uploads/${id}.mp3`,
});

export const walk: Walk = async (home, camera) => {
  const chat = await startChat(home);
  const { page, window } = chat;
  const button = (name: string) => page.getByRole("button", { name, exact: true });
  await button("创意海报").click();
  await button("比例").waitFor();
  await camera.takeMain(chat, "poster", bySettings);
  await button("风格").click();
  await camera.take(chat, "styles");
  await button("国潮中国风").click();
  await button("比例").click();
  await camera.take(chat, "ratios");
  await button("9:16").click();
  await button("模板").click();
  await page.getByRole("button", { name: "讲座培训" }).waitFor();
  await camera.take(chat, "templates");
  await window.keyboard.press("Escape");
  await bySettings(chat, "dark");
  await resizeWindow(window, 800, 640);
  await button("模板").click();
  await page.getByRole("button", { name: "讲座培训" }).waitFor();
  await camera.take(chat, "templates-small-dark");
  await window.keyboard.press("Escape");
  await button("风格：国潮中国风").click();
  await camera.take(chat, "styles-small-dark");
  await window.keyboard.press("Escape");
  await bySettings(chat, "light");
  await resizeWindow(window, 1440, 900);
  await button("模板").click();
  await page.getByRole("button", { name: "讲座培训" }).click();
  await camera.take(chat, "filled");
  chat.model.script({ text: "好的，我先定下版式。" });
  await button("发送").click();
  await chat.replies.getByText("好的，我先定下").waitFor();
  await camera.take(chat, "sent");

  await offerFeatures(window, "musicCreation");
  await window.route(/api\/inspiration\/templates\?category=/, (route) => {
    const templates = [song("a", "年会合唱"), song("b", "生日祝福"), song("c", "毕业季")];
    return route.fulfill({ json: { data: { templates, total: 3 } } });
  });
  await chat.goHome();
  await chat.reload();
  await button("音乐生成").click();
  await button("音色").click();
  await camera.take(chat, "voices");
  await button("女").click();
  await button("模板").click();
  await page.getByRole("button", { name: "年会合唱", exact: true }).waitFor();
  await camera.take(chat, "songs");
  await page.getByRole("button", { name: "年会合唱", exact: true }).click();
  await camera.takeMain(chat, "music", bySettings);
};
