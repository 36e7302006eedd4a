import { openDeck, startScriptedModel } from "../driver/index.ts";
import { answered, calling, composerOf, dropOnPanel, enterKey, send } from "../slides/ai-panel.ts";
import type { Walk } from "./camera.ts";
import { sampleDeck } from "./sample-deck.ts";

export const walk: Walk = async (home, camera) => {
  const { model, env } = await startScriptedModel(home);
  try {
    const editor = await openDeck(home, sampleDeck(), env);
    await editor.button("AI 助手").click();
    await composerOf(editor).waitFor();
    await camera.take(editor, "empty");
    await send(editor, "把标题改得更有力");
    await editor.page.getByRole("dialog").waitFor();
    await camera.take(editor, "settings");
    await enterKey(editor, model, "DeepSeek");
    model.script(
      calling("read_slide", { slideIndex: 0 }),
      calling("execute_slide_script", {
        slideIndex: 0,
        code: 'setText(els.find((el) => el.text).id, "增长，再下一城")',
      }),
      { text: "标题已改为 **增长，再下一城**。还可以：\n\n- 在副标题里写明关键数字\n- 统一后面几页的语气" },
    );
    await editor.button("重试").click();
    await answered(editor, "标题已改为");
    await editor.click([480, 250]);
    await editor.press("ControlOrMeta+a");
    await composerOf(editor).fill("换成品牌蓝");
    await editor.button("加入队列").click();
    await dropOnPanel(editor, home.write("第三季度经营数据.csv", "月份,营收"));
    await editor.button("移除 第三季度经营数据.csv").waitFor();
    await camera.takeMain(editor, "chat");
    await editor.button("项目").click();
    await editor.page.getByText("个文件").waitFor();
    await camera.take(editor, "projects");
    await editor.button("项目").click();
    await editor.button("风格").click();
    await camera.take(editor, "styles");
    await editor.button("新建风格…").click();
    await camera.take(editor, "new-style");
  } finally {
    await model.close();
  }
};
