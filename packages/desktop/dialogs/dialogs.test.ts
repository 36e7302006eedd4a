import { rmSync, utimesSync } from "node:fs";
import { join } from "node:path";
import { describe, expect, it, onTestFinished, vi } from "vitest";
import { eventually, useDesktop } from "../testing/test-desktop.ts";
import { Dialogs } from "./dialogs.ts";

const { app, folder, file, open } = useDesktop();

/** The visible dialog, unless it was answered already. */
const DIALOG = "dialog[open]:not([aria-busy])";
/** The visible entries in a file picker. */
const NAMES = ".entries [role=gridcell]:first-child";

async function openWithHands() {
  const { window, user } = await open();
  const texts = (selector: string) =>
    user.inShell<string[]>(`[...document.querySelectorAll("${DIALOG} ${selector}")].map((node) => node.textContent)`);
  const find = (selector: string, text: string) =>
    `[...document.querySelectorAll("${DIALOG} ${selector}")].find((node) => node.textContent === "${text}")`;
  return {
    window,
    user,
    sees: (selector: string, expected: string[]) =>
      eventually(async () => expect(await texts(selector)).toEqual(expected)),
    press: (label: string) => eventually(() => user.inShell(`${find("button", label)}.click()`)),
    type: (text: string) =>
      user.inShell(`{ const field = document.querySelector("${DIALOG} [name=name]");
        field.value = "${text}"; field.dispatchEvent(new Event("input")); }`),
    select: (name: string, ctrlKey = false) =>
      user.inShell(
        `${find(NAMES, name)}.dispatchEvent(new MouseEvent("click", { bubbles: true, ctrlKey: ${ctrlKey} }))`,
      ),
  };
}

describe("dialogs", () => {
  it("answer the pressed button, and the cancel button when dismissed or when their window closes", async () => {
    const { window, user, sees, press } = await openWithHands();
    const box = { message: "<b>覆盖？</b>", buttons: ["覆盖", "取消", "其他"], cancelButton: 1 };
    const [pressed, dismissed, abandoned] = ["1", "2", "3"].map((title) =>
      app.dialogs.showMessageBox({ ...box, title }, window),
    );
    await sees("p", [box.message]);
    await press("其他");
    expect(await pressed).toEqual({ button: 2, checked: false });
    await sees("h1", ["2"]);
    await user.press("Escape");
    expect(await dismissed).toMatchObject({ button: 1 });
    await sees("h1", ["3"]);

    const chosen = window.showMenu([{ label: "甲" }, "separator", { label: "乙" }], { x: 5, y: 5 });
    await sees("menu :focus", ["甲"]);
    await user.press("ArrowDown");
    await sees("menu :focus", ["乙"]);
    await press("乙");
    expect(await chosen).toBe(2);
    window.destroy();
    expect(await abandoned).toMatchObject({ button: 1 });
  });

  it("follow the program's theme, and without one the system's", async () => {
    const { window, user, press } = await openWithHands();
    const schemes: string[] = [];
    for (const scheme of ["dark", undefined] as const) {
      app.dialogs.colorScheme = scheme;
      const answer = app.dialogs.showMessageBox({ message: "?" }, window);
      await press("确定");
      schemes.push(await user.inShell<string>('getComputedStyle(document.querySelector("dialog")).colorScheme'));
      await answer;
    }
    expect(schemes).toEqual(["dark", "light dark"]);
  });

  it("give the focus back to the element that had it", async () => {
    const { window, press } = await openWithHands();
    const focused = (expected: unknown[]) =>
      eventually(async () =>
        expect(await window.page.evaluate("[document.hasFocus(), document.activeElement.tagName]")).toEqual(expected),
      );
    await window.page.loadFile(file("pages/field.html", "<input>"));
    await window.page.evaluate('document.querySelector("input").focus()');
    await focused([true, "INPUT"]);
    const answer = app.dialogs.showMessageBox({ message: "?" }, window);
    await focused([false, "BODY"]);
    await Promise.all([answer, press("确定")]);
    await focused([true, "INPUT"]);
  });

  it("keep the keyboard focus if a page requests it, such as one that has just loaded", async () => {
    const { window, user, sees, press } = await openWithHands();
    await window.page.loadFile(file("pages/eager.html", "<input>"));
    const answer = app.dialogs.showMessageBox({ message: "?" }, window);
    await sees("footer :focus", ["确定"]);
    await window.page.evaluate("window.focus(), document.querySelector('input').focus()");
    await eventually(async () => {
      expect(await window.page.evaluate("document.hasFocus()")).toBe(false);
      expect(await user.inShell("document.activeElement.textContent")).toBe("确定");
    });
    await Promise.all([answer, press("确定")]);
    await eventually(async () => expect(await window.page.evaluate("document.hasFocus()")).toBe(true));
  });

  it("return the focus to a view, even if the browser removes it once more", async () => {
    const { window, user, press } = await openWithHands();
    await window.page.loadFile(file("pages/own.html", "<input>"));
    const view = window.createView({ bounds: { x: 10, y: 10, width: 200, height: 200 }, visible: true });
    await view.page.loadFile(file("pages/beside.html", "<input>"));
    view.page.focus();
    const hasFocus = () => eventually(async () => expect(await view.page.evaluate("document.hasFocus()")).toBe(true));
    await hasFocus();
    await Promise.all([app.dialogs.showMessageBox({ message: "?" }, window), press("确定")]);
    await hasFocus();
    await user.inShell("document.activeElement.blur(), window.focus()");
    await hasFocus();
    expect(await window.page.evaluate("document.hasFocus()")).toBe(false);
  });

  it("offer the documents folder for the first save, and never a folder in which a save has failed", async () => {
    const home = join(folder, "home");
    file("home/Documents/a.txt", "");
    vi.stubEnv("HOME", home);
    vi.stubEnv("USERPROFILE", home);
    onTestFinished(() => void vi.unstubAllEnvs());
    const { window, press } = await openWithHands();
    const dialogs = new Dialogs(async () => window);
    const save = async (defaultPath: string) => {
      const saved = dialogs.showSaveDialog({ defaultPath }, window);
      await press("保存");
      return saved;
    };
    expect(await save("b.xlsx")).toBe(join(home, "Documents/b.xlsx"));
    const refusing = join(file("home/refusing/c.txt", ""), "../b.xlsx");
    expect(await save(refusing)).toBe(refusing);
    expect(await save("b.xlsx")).toBe(join(home, "Documents/b.xlsx"));
  });

  it("pick files from a start folder through a filter, and ask before replacing one", async () => {
    const { window, user, sees, press, type, select } = await openWithHands();
    const start = join(folder, "docs");
    for (const name of ["b.PDF", "a.txt", ".hidden.pdf", "sub/c.pdf", "sub/d.pdf"]) file(`docs/${name}`, "");
    const filters = [{ name: "PDF", extensions: ["pdf"] }];

    const opened = app.dialogs.showOpenDialog({ defaultPath: start, filters, choose: "files" }, window);
    await sees(NAMES, ["sub", "b.PDF"]);
    await select("sub");
    await user.press("Enter");
    await sees(NAMES, ["c.pdf", "d.pdf"]);
    await select("c.pdf");
    await select("d.pdf", true);
    await press("打开");
    expect(await opened).toEqual([join(start, "sub/c.pdf"), join(start, "sub/d.pdf")]);

    const saved = app.dialogs.showSaveDialog({ defaultPath: join(start, "b.PDF"), filters }, window);
    await press("保存");
    await sees("h1", ["确认保存"]);
    await press("取消");
    await press("新建文件夹");
    await sees("h1", ["新建文件夹"]);
    await type("new");
    await press("创建");
    await eventually(() => user.inShell('document.querySelector(".entries[aria-label^=这里没有]").focus()'));
    await type("report");
    await press("保存");
    expect(await saved).toBe(join(start, "new/report.pdf"));
    file("docs/new/report.pdf", "");

    const savedAgain = app.dialogs.showSaveDialog({ defaultPath: "again.pdf", filters }, window);
    await press("保存");
    expect(await savedAgain).toBe(join(start, "new/again.pdf"));

    const picked = app.dialogs.showOpenDialog({ defaultPath: start, choose: "folder" }, window);
    await sees(NAMES, ["new", "sub"]);
    await press("选择");
    expect(await picked).toEqual([start]);
  });

  it("show dates and sizes, sort by them, and jump to a name by its first letters, also those of Chinese", async () => {
    const { window, user, sees, press } = await openWithHands();
    const days = { "预算表.xlsx": 1, "预测.xlsx": 3, "report.xlsx": 2 };
    for (const [name, day] of Object.entries(days)) {
      const path = file(`sorted/${name}`, "x".repeat(day * 1024));
      utimesSync(path, day * 86_400, day * 86_400);
    }
    const opened = app.dialogs.showOpenDialog({ defaultPath: join(folder, "sorted") }, window);
    await sees(NAMES, ["report.xlsx", "预测.xlsx", "预算表.xlsx"]);
    await press("修改日期");
    await sees(NAMES, ["预测.xlsx", "report.xlsx", "预算表.xlsx"]);
    await sees(".entries [role=gridcell]:last-child", ["3.0KB", "2.0KB", "1.0KB"]);
    await user.inShell('document.querySelector(".entries [tabindex=\\"0\\"]").focus()');
    // The letters are sent without a pause, since a letter after a pause begins a new search.
    await Promise.all(Array.from("ysb", (letter) => user.press(letter)));
    await sees("[aria-selected=true] :first-child", ["预算表.xlsx"]);
    await user.press("Enter");
    expect(await opened).toEqual([join(folder, "sorted/预算表.xlsx")]);
  });

  it("lead to the usual places, and say what cannot be read", async () => {
    const home = join(folder, "person");
    for (const name of ["Desktop", "Documents"]) file(`person/${name}/a/a.txt`, "");
    vi.stubEnv("HOME", home);
    vi.stubEnv("USERPROFILE", home);
    onTestFinished(() => void vi.unstubAllEnvs());
    const { window, user, sees, press } = await openWithHands();
    const picked = new Dialogs(async () => window).showOpenDialog({ choose: "folder" }, window);
    await sees("nav button", ["桌面", "文档"]);
    await sees(NAMES, ["a"]);
    rmSync(join(home, "Documents/a"), { recursive: true });
    await user.inShell(
      'document.querySelector("dialog .entries [role=row]").dispatchEvent(new MouseEvent("dblclick"))',
    );
    await sees(".detail", ["找不到该文件夹。"]);
    await press("桌面");
    await sees(NAMES, ["a"]);
    await press("选择");
    expect(await picked).toEqual([join(home, "Desktop")]);
  });
});
