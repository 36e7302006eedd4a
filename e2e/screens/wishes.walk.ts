/** The wish list, as its administrator sees it. */
import { offerWishes, pickFromUserMenu, resizeWindow, sidebarOf, startLauncher } from "../driver/index.ts";
import { bySettings, type Walk } from "./camera.ts";

export const walk: Walk = async (home, camera) => {
  const app = await startLauncher(home);
  const { page, window } = app;
  const button = (name: string | RegExp) => page.getByRole("button", { name, exact: true });
  async function takeBoth(name: string) {
    await camera.take(app, name);
    await resizeWindow(window, 800, 640);
    await camera.take(app, `${name}-small`);
    await resizeWindow(window, 1440, 900);
  }
  await sidebarOf(page).waitFor();
  const wishes = await offerWishes(app, [
    {
      title: "表格里能直接画甘特图",
      description:
        "每周要给领导看项目进度，现在得先在别的工具里画好再截图贴进来。\n希望选中任务和起止日期，就能生成甘特图，改了日期图也跟着变。",
      boost_count: 128,
      boosted_by_me: true,
      status: "developing",
      images: [{ id: "a" }, { id: "b" }],
      author_name: "林晓",
    },
    {
      title: "会议纪要自动分发给每位参会人，并附上各自的待办事项和截止时间",
      description: "散会后十分钟内发出去最有用。",
      type: "improvement",
      boost_count: 64,
      created_by_me: true,
      author_name: "周文博",
    },
    {
      title: "深色主题下图表文字看不清",
      description: "投屏时尤其明显。",
      type: "problem",
      boost_count: 9,
      status: "done",
    },
    {
      title: "支持把演示文稿导出成长图",
      description: "方便发到群里。",
      boost_count: 31,
      status: "rejected",
      reject_reason: "可以先导出为图片，再用「拼接」合成长图。",
    },
    {
      title: "语音输入支持方言",
      description: "我们在成都，同事们说四川话更快。",
      type: "other",
      boost_count: 3,
      status: "planned",
    },
  ]);
  await page.goto(page.url());
  await pickFromUserMenu(page, "心愿墙");
  await button(/^查看心愿：表格/).waitFor();
  await camera.takeMain(app, "wall", bySettings);
  await button(/^查看心愿：表格/).click();
  await page.getByRole("img", { name: "图片 2" }).waitFor();
  await takeBoth("wish");
  await page.getByRole("button", { name: "图片 1" }).click();
  await camera.take(app, "picture");
  await window.keyboard.press("Escape");
  await page.getByRole("combobox", { name: "更改状态" }).click();
  await camera.take(app, "statuses");
  await page.getByRole("option", { name: "已驳回" }).click();
  await page.getByRole("textbox", { name: "驳回原因" }).fill("图表里已经有了");
  await camera.take(app, "reject");
  await window.keyboard.press("Escape");
  await window.keyboard.press("Escape");
  await button(/^查看心愿：支持把/).click();
  await page.getByText("驳回原因").waitFor();
  await camera.take(app, "rejected");
  await window.keyboard.press("Escape");
  await button(/^编辑心愿：会议/).click();
  await camera.take(app, "edit");
  await window.keyboard.press("Escape");
  await button("发布心愿").click();
  await button("发布").click();
  await takeBoth("form");
  await window.keyboard.press("Escape");
  await button(/^删除心愿：会议/).click();
  await camera.take(app, "delete");
  await window.keyboard.press("Escape");
  wishes.length = 0;
  await page.getByRole("tab", { name: "我的心愿" }).click();
  await page.getByText("暂无心愿").waitFor();
  await camera.take(app, "none");
};
