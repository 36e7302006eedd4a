/** Common steps around a conversation: adding a model, and navigating in the sidebar. */
import type { Frame, Locator } from "playwright-core";

export function sidebarOf(page: Frame): Locator {
  return page.getByRole("complementary", { name: "侧栏" });
}

export function threadListOf(page: Frame): Locator {
  return page.getByRole("navigation", { name: "会话列表" });
}

/** Picks an item of the open menu, through the submenus before it. */
export async function pickFromMenu(page: Frame, ...names: string[]): Promise<void> {
  for (const name of names) {
    const item = page.getByRole("menuitem", { name, exact: true });
    await item.or(page.getByRole("menuitemcheckbox", { name, exact: true })).click();
  }
  await page.getByRole("menu").first().waitFor({ state: "hidden" });
}

/** Opens one of the lists behind the composer's "+". */
export async function openAddition(page: Frame, name: string): Promise<void> {
  await page.getByRole("button", { name: "添加文件、技能等" }).click();
  await page.getByRole("button", { name, exact: true }).click();
}

/** Opens a page that is listed under "更多" in the sidebar. */
export async function openMorePage(page: Frame, name: string): Promise<void> {
  await sidebarOf(page).getByRole("button", { name: "更多", exact: true }).click();
  await pickFromMenu(page, name);
}

export async function pickFromUserMenu(page: Frame, ...names: string[]): Promise<void> {
  await sidebarOf(page).getByRole("button", { name: "用户菜单" }).click();
  await pickFromMenu(page, ...names);
}

/** Opens the settings, at their first tab unless another is named. */
export async function openSettings(page: Frame, tab = "通用"): Promise<Locator> {
  await pickFromUserMenu(page, "设置");
  const settings = page.getByRole("dialog", { name: "设置" });
  await settings.getByRole("tab", { name: tab }).click();
  return settings;
}

/** Picks an option of one of the settings' boxes, and closes them. */
export async function changeSetting(page: Frame, name: string, option: string): Promise<void> {
  const settings = await openSettings(page);
  await settings.getByRole("combobox", { name }).click();
  await page.getByRole("option", { name: option, exact: true }).click();
  await page.getByRole("listbox").waitFor({ state: "hidden" });
  // The keyboard is used, since clicks miss their target after a change of the text size.
  await settings.press("Escape");
  await settings.waitFor({ state: "hidden" });
}

export async function pickFromThreadMenu(page: Frame, title: string, item: string): Promise<void> {
  await threadListOf(page).getByRole("link", { name: title }).click({ button: "right" });
  await pickFromMenu(page, item);
}

interface ModelAccess {
  readonly name?: string;
  readonly apiKey?: string;
}

/** Opens the form on the models page and fills it in, without sending it. */
export async function fillModelForm(page: Frame, baseUrl: string, access?: ModelAccess): Promise<Locator> {
  await pickFromUserMenu(page, "模型管理");
  await page.getByRole("heading", { name: "模型", exact: true }).waitFor();
  await page.getByRole("button", { name: "添加模型" }).click();
  return fillOpenModelForm(page, baseUrl, access);
}

export async function fillOpenModelForm(
  page: Frame,
  baseUrl: string,
  { name = "small", apiKey = "k3y-0f-the-person-4471" }: ModelAccess = {},
): Promise<Locator> {
  const form = page.getByRole("dialog", { name: "添加模型" });
  await form.getByRole("tab", { name: "自定义" }).click();
  await form.getByRole("textbox", { name: "接口地址" }).fill(baseUrl);
  await form.getByLabel("模型名称").fill(name);
  await form.getByLabel("API Key").fill(apiKey);
  return form;
}

/** Adds a model, and returns to the home screen. The connection test uses one reply of the model's script. */
export async function addModel(page: Frame, baseUrl: string, access?: ModelAccess): Promise<void> {
  const form = await fillModelForm(page, baseUrl, access);
  await form.getByRole("button", { name: "测试并添加" }).click();
  await page.getByRole("button", { name: "我已同意" }).click();
  await form.waitFor({ state: "hidden" });
  await sidebarOf(page).getByRole("link", { name: "新建会话" }).click();
}
