import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { findBrowser } from "@quorvel/desktop";
import axe from "axe-core";
import { type Browser, chromium, type Page } from "playwright-core";
import { build, type PreviewServer, preview } from "vite";
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from "vitest";
import { iconFiles } from "../scripts/build/icon-files.ts";
import { PATIENCE_MS } from "./driver/waiting.ts";

const outDir = mkdtempSync(join(tmpdir(), "specimen-"));
let server: PreviewServer;
let browser: Browser;
let page: Page;
let problems: string[];

beforeAll(async () => {
  const config = {
    root: join(import.meta.dirname, "specimen"),
    configFile: false,
    logLevel: "error",
    build: { outDir },
  } as const;
  await build({ ...config, plugins: [iconFiles()] });
  server = await preview({ ...config, preview: { port: 0 } });
  browser = await chromium.launch({ executablePath: findBrowser() });
});

afterAll(async () => {
  await browser?.close();
  await server?.close();
  rmSync(outDir, { recursive: true, force: true });
});

beforeEach(async () => {
  problems = [];
  page = await browser.newPage({ viewport: { width: 1440, height: 900 }, reducedMotion: "reduce" });
  page.setDefaultTimeout(PATIENCE_MS);
  page.on("pageerror", (error) => problems.push(error.message));
  page.on("console", (message) => message.type() === "error" && problems.push(message.text()));
  await page.goto(server.resolvedUrls!.local[0]!);
});

afterEach(async () => {
  await page.close();
  expect(problems).toEqual([]);
});

type Role = Parameters<Page["getByRole"]>[0];
const role = (kind: Role, name?: string) => page.getByRole(kind, { name, exact: true });
const done = () => expect.poll(() => page.getByTestId("done").textContent());
const focused = () =>
  expect.poll(() => page.evaluate(() => document.activeElement?.ariaLabel ?? document.activeElement?.textContent));

async function press(...keys: string[]) {
  for (const key of keys) await page.keyboard.press(key);
}

async function violations() {
  await page.evaluate(axe.source);
  // Pop-ups are outside the landmarks, between the focus guards around them.
  const options = { rules: { region: { enabled: false } } };
  const found = await page.evaluate<axe.AxeResults>(
    `axe.run({ exclude: "[data-base-ui-focus-guard]" }, ${JSON.stringify(options)})`,
  );
  return found.violations.flatMap(({ id, nodes }) => nodes.map((node) => `${id}: ${node.html}`));
}

test.each(["business", "warm", "dark"])("the %s theme is remembered and passes axe, also in pop-ups", async (theme) => {
  await role("tab", theme).click();
  await page.reload();
  expect(await page.locator("html").getAttribute("data-ui-theme")).toBe(theme);
  await role("button", "加粗").click();
  expect(await violations()).toEqual([]);
  for (const [opener, kind] of [
    ["排列", "menu"],
    ["字体颜色选项", "dialog"],
    ["页面设置", "dialog"],
  ] as const) {
    await role("button", opener).click();
    await role(kind).waitFor();
    expect(await violations()).toEqual([]);
    await press("Escape");
    await role(kind).waitFor({ state: "detached" });
  }
});

test("a text keeps its focus and selection through every kind of ribbon control", async () => {
  await page.getByTestId("text").click();
  await press("End", "Shift+ArrowLeft", "Shift+ArrowLeft");
  const stillEditing = () =>
    expect
      .poll(() => page.evaluate(() => `${document.activeElement?.getAttribute("data-testid")} ${getSelection()}`))
      .toBe("text th");
  const click = (kind: Role, name: string) => () => role(kind, name).first().click();
  const type = (box: string, text: string) => () => role("combobox", box).fill(text);
  const see = (kind: Role, name?: string) => () => role(kind, name).waitFor();
  const keys =
    (...names: string[]) =>
    () =>
      press(...names);
  const uses = [
    [click("button", "加粗")],
    [click("button", "排列"), click("menuitem", "置于底层")],
    [click("button", "排列"), see("menu"), keys("Escape")],
    [click("button", "字体颜色选项"), click("option", "紫色")],
    [type("字体", "cam"), click("option", "Cambria")],
    [click("button", "展开列表"), click("option", "宋体")],
    [type("字体", "geo"), see("option", "Georgia"), keys("ArrowDown", "Enter")],
    [type("字号", "80"), keys("Enter")],
    [click("combobox", "字号"), keys("Enter")],
    [click("button", "排列"), () => role("menuitem", "置于顶层").press("Enter")],
    [click("button", "文件"), click("menuitem", "关闭"), () => focused().toBe("确定"), keys("Escape")],
    [click("option", "样式 2")],
    [click("tab", "插入")],
  ];
  for (const steps of uses) {
    for (const step of steps) await step();
    await stillEditing();
  }
  await done().toBe("bold, sendToBack, #7030A0, Cambria, 宋体, Georgia, 80, bringToFront, style 1");
});

test("keys run commands, except those that a text or a dialog needs", async () => {
  await role("heading", "第三季度经营回顾").click();
  await press("Delete", "ControlOrMeta+c");
  await role("textbox", "地址").click();
  await press("Delete", "ControlOrMeta+c", "ControlOrMeta+s");
  await role("button", "删除文件").click();
  await focused().toBe("取消");
  await press("ControlOrMeta+b", "Escape");
  await done().toBe("delete, copy, save, false");
  await focused().toBe("删除文件");
});

test("menus, galleries and the colour picker work by keyboard", async () => {
  await role("button", "排列").press("Enter");
  await focused().toBe("置于顶层");
  await press("Escape");
  await focused().toBe("排列");
  await role("button", "形状").press("Enter");
  await focused().toBe("rectangle");
  await press("ArrowRight", "ArrowDown", "Enter");
  await role("button", "字体颜色选项").press("Enter");
  await role("button", "其他颜色…").press("Enter");
  await page.keyboard.type("1a9\n");
  await done().toBe("freeform, #11AA99");
  await role("button", "字体颜色选项").press("Enter");
  await role("group", "最近使用的颜色").getByRole("option", { name: "#11AA99", selected: true }).waitFor();
});

test("context menus run commands from their submenus", async () => {
  for (const open of [
    () => page.getByTestId("text").click({ button: "right" }),
    () => role("button", "在此处打开菜单").click(),
  ]) {
    await open();
    await role("menuitem", "叠放次序").click();
    await role("menuitem", "置于顶层").click();
    await expect.poll(() => role("menu").count()).toBe(0);
  }
  await done().toBe("bringToFront, bringToFront");
  await role("button", "在此处打开菜单").click();
  await role("menu").waitFor();
  await press("Escape");
  await focused().toBe("在此处打开菜单");
});

test("a dialog outlives what opens over it, and its Enter takes the number being typed, within limits", async () => {
  await role("button", "页面设置").click();
  await role("combobox", "幻灯片大小").click();
  await role("option", "标准 4:3").click();
  await role("button", "恢复默认").click();
  await focused().toBe("确定");
  await press("Escape");
  await focused().toBe("恢复默认");
  await role("button", "更多").click();
  // This button is disabled after the click, and so loses the focus.
  await role("button", "从零开始").click();
  await press("Escape");
  await role("dialog", "更多").waitFor({ state: "detached" });
  await role("spinbutton", "起始编号").fill("１２０");
  await press("Enter");
  await done().toBe("standard 99");
});

test("an unavailable command says why and does nothing; a failing one says what happened", async () => {
  await role("button", "重做").hover();
  await page.getByText("没有可以重做的操作").waitFor();
  await role("button", "重做").click({ force: true });
  await role("button", "文件").click();
  await role("menuitem", "打印…").click();
  await page.getByText("找不到打印机").waitFor();
  await done().toBe("");
});

test("a narrow window folds groups, whose commands stay in reach, and a wide one unfolds them", async () => {
  await page.setViewportSize({ width: 640, height: 640 });
  await role("button", "绘图").click();
  await role("button", "排列").click();
  await role("menuitem", "置于顶层").click();
  await done().toBe("bringToFront");
  await page.setViewportSize({ width: 1440, height: 900 });
  await role("tabpanel", "开始").getByRole("option", { name: "样式 1" }).waitFor();
  await role("button", "表格").click();
  await role("tab", "表格工具").click();
  await role("button", "合并单元格").waitFor();
});

test("small controls: arrows skip what is disabled, the splitter sizes its pane, an emptied password hides again", async () => {
  await role("tab", "宽屏 16:9").press("ArrowRight");
  await focused().toBe("标准 4:3");
  await role("separator", "窗格宽度").press("ArrowLeft");
  await expect.poll(async () => (await role("complementary").boundingBox())?.width).toBe(316);
  const password = page.getByLabel("密钥");
  await password.fill("secret");
  await role("button", "显示密码").click();
  expect(await password.getAttribute("type")).toBe("text");
  await password.fill("");
  expect(await password.getAttribute("type")).toBe("password");
  await role("button", "English").click();
  await role("button", "File").waitFor();
});

test("a dialog that goes wrong, also as it closes, leaves the page as it is", async () => {
  await role("button", "出错").click();
  await role("dialog", "有错的对话框").getByRole("button", { name: "确定" }).click();
  await page.getByText("对话框出错，已关闭。请再试一次").waitFor();
  await role("button", "页面设置").click();
  await role("dialog", "页面设置").waitFor();
  expect(problems.splice(0).join()).toContain("A faulty dialog");
});
