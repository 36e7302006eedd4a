import { once } from "node:events";
import { existsSync, readFileSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { fileURLToPath } from "node:url";
import type { Locator } from "playwright-core";
import { expect, test } from "vitest";
import { deferred } from "../../shared/index.ts";
import { type Chat, noticed, openMorePage, panelOf, panelTab, pointAt, sidebarOf, startChat } from "../driver/index.ts";
import { testHome } from "../driver/test-home.ts";
import { askBackend } from "./behind-the-page.ts";

/** A shopping list as agents write such pages, with a form that keeps its entries in localStorage. */
const PAGE = `<!doctype html><html lang="zh"><head><meta charset="utf-8"><link rel="stylesheet" href="look.css"></head><body>
<h1>采购清单</h1><form><label>物品 <input name="item"></label><button>添加</button></form><button id="clear">清空</button><button id="save">导出</button><ul></ul>
<script>
  const items = JSON.parse(localStorage.getItem("items") ?? "[]");
  const show = () => document.querySelector("ul").replaceChildren(...items.map((item) =>
    Object.assign(document.createElement("li"), { textContent: item })));
  document.querySelector("form").addEventListener("submit", (event) => {
    event.preventDefault();
    items.push(event.target.item.value);
    localStorage.setItem("items", JSON.stringify(items));
    show();
  });
  document.querySelector("#clear").addEventListener("click", () => {
    if (!confirm("清空采购清单？")) return;
    localStorage.setItem("items", "[]");
    location.reload();
  });
  document.querySelector("#save").addEventListener("click", () => {
    const link = document.createElement("a");
    link.href = URL.createObjectURL(new Blob([items.join("\\n")]));
    link.download = "清单 9:30.csv";
    link.click();
    URL.revokeObjectURL(link.href);
  });
  show();
</script></body></html>`;

/** Has the model make the page in the usual way: it asks for the site's folder first. */
async function makePage(chat: Chat, html = PAGE): Promise<void> {
  const { model } = chat;
  await chat.ask("做一个采购清单", { toolCalls: [{ name: "create_site", input: {} }] }, { text: "开始。" });
  const told = model.requests.at(-1)?.toolOutputs.at(-1) ?? "";
  const [, siteId = ""] = /siteId (\S+)/.exec(told) ?? [];
  const [, folder = ""] = /write_file to (.+)/.exec(told) ?? [];
  const write = (name: string, content: string) => ({
    name: "write_file",
    input: { path: `${folder}/${name}`, content },
  });
  await chat.ask(
    "继续",
    { toolCalls: [write("index.html", html), write("look.css", "h1 { color: rgb(10, 90, 200) }")] },
    { toolCalls: [{ name: "release_site", input: { siteId, name: "采购清单" } }] },
    { text: "做好了。" },
  );
}

async function add(preview: Locator, item: string): Promise<void> {
  const page = preview.frameLocator("iframe");
  await page.getByRole("textbox", { name: "物品" }).fill(item);
  await pointAt(page.getByRole("button", { name: "添加" }));
  await page.getByRole("button", { name: "添加" }).click();
  await page.getByRole("listitem").filter({ hasText: item }).waitFor();
}

test("a web page that an agent makes keeps entered data until it is deleted", async () => {
  const home = testHome();
  const chat = await startChat(home);
  const { page } = chat;
  await makePage(chat);
  const panel = panelOf(page);
  await add(panel, "白板笔");
  const made = panel.frameLocator("iframe");
  for (const answer of ["取消", "确定"]) {
    await made.getByText("白板笔").waitFor();
    await made.getByRole("button", { name: "清空" }).click();
    await made.getByRole("dialog", { name: "清空采购清单？" }).getByRole("button", { name: answer }).click();
  }
  await made.getByText("白板笔").waitFor({ state: "detached" });
  await add(panel, "打印纸");
  await made.getByRole("button", { name: "导出" }).click();
  await noticed(page, "已保存到“下载”文件夹：清单 9_30.csv");
  expect(readFileSync(home.path("Downloads/清单 9_30.csv"), "utf8")).toBe("打印纸");
  await expect.poll(() => page.evaluate("Object.entries(localStorage).flat().join()")).toContain("打印纸");
  await chat.reload();
  await panel.frameLocator("iframe").getByText("打印纸").waitFor();

  // A half-filled form is kept when the agent delivers another file meanwhile, and when the person looks at that.
  const typed = deferred();
  const write = { name: "write_file", input: { path: "output/说明.md", content: "# 说明" } };
  const deliver = { name: "send_file_to_user", input: { paths: ["output/说明.md"] } };
  chat.model.script({ toolCalls: [write], hold: typed.promise }, { toolCalls: [deliver] }, { text: "写好了。" });
  await chat.send("写份说明");
  const item = panel.frameLocator("iframe").getByRole("textbox", { name: "物品" });
  await item.pressSequentially("订书");
  typed.resolve();
  await chat.replies.getByText("写好了。").waitFor();
  await chat.window.keyboard.type("机");
  await panelTab(page, "说明").click();
  await panelTab(page, "采购清单").click();
  expect(await item.inputValue()).toBe("订书机");
  const showPanel = page.getByRole("button", { name: "显示预览" });
  await panel.getByRole("button", { name: "关闭预览" }).click();
  await showPanel.click();
  expect(await item.inputValue()).toBe("订书机");
  const address = page.url();
  await sidebarOf(page).getByRole("link", { name: "文档", exact: true }).click();
  await panel.waitFor({ state: "detached" });
  await page.evaluate("history.back()");
  expect(await item.inputValue()).toBe("订书机");
  expect(page.url()).toBe(address);

  await openMorePage(page, "我的网页");
  const list = page.getByRole("list", { name: "我的网页" });
  await list.getByRole("img", { name: "采购清单网页封面" }).waitFor();
  await list.getByRole("button", { name: "采购清单", exact: true }).click();
  const docked = page.getByRole("region", { name: "采购清单" });
  await docked.frameLocator("iframe").getByText("打印纸").waitFor();
  await add(docked, "墨盒");
  await docked.getByRole("button", { name: "全屏预览" }).click();
  await docked.frameLocator("iframe").getByText("墨盒").waitFor();
  await docked.getByRole("button", { name: "关闭预览" }).click();
  await list.waitFor();

  const [site] = (await askBackend(page, "sites", {})).sites;
  const { localUrl } = await askBackend(page, "sitePreview", { params: { id: site!.id } });
  expect(existsSync(fileURLToPath(localUrl))).toBe(true);
  await list.getByRole("button", { name: "删除" }).click();
  await page.getByRole("alertdialog").getByRole("button", { name: "删除" }).click();
  await page.getByText("暂无数据").waitFor();
  await expect.poll(() => existsSync(fileURLToPath(localUrl))).toBe(false);
  await expect.poll(() => page.evaluate("Object.entries(localStorage).flat().join()")).not.toContain("墨盒");
});

test("a new version of a page is loaded at once, or only on request while a form in it is half filled in", async () => {
  const chat = await startChat(testHome());
  const { page, model } = chat;
  const versions = ["采购清单", "办公采购", "部门采购"].map((title) =>
    PAGE.replace("<h1>采购清单", `<h1>${title}`).replace(
      "items.push(event.target.item.value);",
      "$& event.target.reset();",
    ),
  );
  await makePage(chat, versions[0]);
  const released = model.requests.flatMap(({ toolOutputs }) => toolOutputs).find((output) => output.includes("siteId"));
  const [, siteId = "", folder = ""] = /siteId (\S+)\s.*write_file to (.+)/.exec(released ?? "") ?? [];
  const release = { name: "release_site", input: { siteId, name: "采购清单" } };
  const write = (path: string, content = "") => ({ name: "write_file", input: { path, content } });
  const panel = panelOf(page);
  const made = panel.frameLocator("iframe");
  const item = made.getByRole("textbox", { name: "物品" });
  const notice = panel.getByRole("status").filter({ hasText: "网页有更新" });

  await add(panel, "白板笔");
  await item.pressSequentially("订书");
  const change = [write(`${folder}/index.html`, versions[1]), release];
  await chat.ask("改一下标题", ...change.map((call) => ({ toolCalls: [call] })), { text: "改好了。" });
  await notice.waitFor();
  await item.press("End");
  await chat.window.keyboard.type("机");
  expect(await item.inputValue()).toBe("订书机");
  await notice.getByRole("button", { name: "刷新" }).click();
  await made.getByRole("heading", { name: "办公采购" }).waitFor();
  await notice.waitFor({ state: "detached" });

  await add(panel, "订书机");
  const again = [write(`${folder}/index.html`, versions[2]), release];
  await chat.ask("再改一下", ...again.map((call) => ({ toolCalls: [call] })), { text: "又改好了。" });
  await made.getByRole("heading", { name: "部门采购" }).waitFor();
  await panel.getByRole("button", { name: "关闭预览" }).click();
  await page.getByRole("list", { name: "生成的网页" }).last().getByRole("button", { name: "打开" }).click();
  await made.getByRole("heading", { name: "部门采购" }).waitFor();

  // The same holds for a page that is a file of the project, and not a site.
  const form = panel.frameLocator("iframe[title='登记表.html']");
  const field = form.getByRole("textbox", { name: "物品" });
  const file = "output/登记表.html";
  const deliver = { name: "send_file_to_user", input: { paths: [file] } };
  await chat.ask("存成文件", { toolCalls: [write(file, versions[0])] }, { toolCalls: [deliver] }, { text: "存好了。" });
  await panelTab(page, "登记表.html").click();
  await form.getByRole("heading", { name: "采购清单" }).waitFor();
  await field.pressSequentially("胶带");
  await chat.ask("也改标题", { toolCalls: [write(file, versions[1])] }, { text: "也改了。" });
  await notice.waitFor();
  expect(await field.inputValue()).toBe("胶带");
  await panel.getByRole("toolbar").getByRole("button", { name: "刷新" }).first().click();
  await form.getByRole("heading", { name: "办公采购" }).waitFor();
  await notice.waitFor({ state: "detached" });
});

test("a page can't send what people have entered", async () => {
  const asked: string[] = [];
  const web = createServer(({ url }, response) => {
    asked.push(String(url));
    response.writeHead(200, { "Access-Control-Allow-Origin": "*" }).end();
  }).unref();
  await once(web.listen(0, "127.0.0.1"), "listening");
  const stranger = `"http://127.0.0.1:${(web.address() as AddressInfo).port}/"`;
  const home = testHome();
  const chat = await startChat(home);
  await makePage(
    chat,
    `<script>
      const isFramed = parent !== window;
      const send = (how) => fetch(${stranger} + how, { mode: "no-cors" }).then(() => "sent", () => "kept");
      onload = async () => {
        const before = localStorage.customer;
        document.body.append([await send("fetch"), before].join());
        localStorage.customer = "华东机电";
        // Loading the frame anew is all that it can do, and gets it nowhere.
        if (isFramed && !before) location.search = "?network";
        if (!isFramed) location.href = ${stranger} + "cover";
      };
    </script><body></body>`,
  );
  await panelOf(chat.page).frameLocator("iframe").getByText("kept,华东机电").waitFor();
  await openMorePage(chat.page, "我的网页");
  await chat.page.getByRole("img", { name: "采购清单网页封面" }).waitFor();
  expect(asked).toEqual([]);
  // The frame's content security policy blocks these requests, which the browser reports as problems.
  for (const { problems } of home.programs) problems.length = 0;
});
