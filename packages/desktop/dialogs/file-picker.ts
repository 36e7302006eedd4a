/**
 * A file picker of the program, for choosing a folder or a place to save. It is also used for opening files if the
 * system's own isn't available.
 */
import { mkdir } from "node:fs/promises";
import { homedir } from "node:os";
import { basename, dirname, join, relative, resolve, sep } from "node:path";
import { userFolder } from "../system/user-folders.ts";
import {
  type FileFilter,
  type FolderEntry,
  type FolderListing,
  isFileName,
  listFolder,
  nearestFolder,
  passesFilter,
  statusOf,
} from "./folder-listing.ts";
import type { AskUser, Form, FormAnswer, FormField } from "./form.ts";
import { messageBox } from "./message-box.ts";
import { type Place, usualPlaces } from "./usual-places.ts";

/** The options of a picker. The system's own dialog only uses the extensions. */
export interface PickerOptions {
  readonly title?: string;
  /**
   * The folder in which the picker starts, or a file in it. For saving, this can also be a name without a folder. In
   * this case, the picker starts in `usualFolder`.
   */
  readonly defaultPath?: string;
  readonly filters?: readonly FileFilter[];
}

export type PickerMode = "file" | "files" | "folder" | "save";

const CONFIRM_LABELS: Record<PickerMode, string> = { file: "打开", files: "打开", folder: "选择", save: "保存" };
const UNFIT_NAME = '名称不能包含 < > : " | ? *，不能以点或空格结尾，也不能是 CON 等设备名。';
const REFUSALS: Record<NonNullable<FolderListing["refusal"]>, string> = {
  forbidden: "没有权限查看这个文件夹。",
  unreadable: "无法读取这个文件夹，它可能已移走或断开连接。",
};
const NEW_FOLDER = "新建文件夹";
const CANCEL = "取消";

/**
 * Replaces a path in a hidden folder, such as that of a program's data, by a visible one, since nobody would find the
 * file again.
 */
function findable(path: string): string {
  const isHidden = relative(homedir(), dirname(path))
    .split(sep)
    .some((name) => /^\.[^.]/.test(name));
  return isHidden ? join(userFolder("documents"), basename(path)) : path;
}

export class FilePicker {
  readonly #ask: AskUser;
  readonly #mode: PickerMode;
  readonly #options: PickerOptions;
  readonly #usualFolder: string;
  #folder = "";
  #name = "";
  #filterIndex = 0;
  #complaint = "";

  constructor(ask: AskUser, mode: PickerMode, options: PickerOptions, usualFolder: string) {
    this.#usualFolder = usualFolder;
    this.#ask = ask;
    this.#mode = mode;
    this.#options = options;
  }

  /** Shows the picker. Returns the chosen paths, or an empty list if the person has cancelled. */
  async run(): Promise<string[]> {
    const start = findable(resolve(this.#usualFolder, this.#options.defaultPath ?? ""));
    this.#folder = await nearestFolder(start);
    if (this.#mode === "save" && start !== this.#folder) this.#name = basename(start);
    const finding = usualPlaces();
    for (;;) {
      const [places, { entries: found, refusal }] = await Promise.all([finding, listFolder(this.#folder)]);
      const entries = found.filter((entry) => this.#shows(entry));
      const emptyText = refusal ? REFUSALS[refusal] : this.#emptyText;
      const answer = await this.#ask(this.#form(entries, places, emptyText));
      this.#complaint = "";
      const chosen = answer.kind === "dismissed" ? [] : await this.#act(answer, entries);
      if (chosen) return chosen;
    }
  }

  get #filter(): FileFilter | undefined {
    return this.#options.filters?.[this.#filterIndex];
  }

  #shows({ name, isFolder }: FolderEntry): boolean {
    return isFolder || (this.#mode !== "folder" && passesFilter(name, this.#filter));
  }

  get #emptyText(): string {
    if (this.#mode === "folder") return "这里没有子文件夹。";
    return this.#filter ? "这里没有文件夹和这种类型的文件。" : "这个文件夹是空的。";
  }

  get #buttons(): string[] {
    const makesFolders = this.#mode === "folder" || this.#mode === "save";
    return [CONFIRM_LABELS[this.#mode], ...(makesFolders ? [NEW_FOLDER] : []), CANCEL];
  }

  #form(entries: readonly FolderEntry[], places: readonly Place[], emptyText: string): Form {
    const mode = this.#mode;
    const fields: FormField[] = [
      { kind: "text", name: "folder", label: "位置", value: this.#folder, reportsEnter: true },
    ];
    if (mode !== "folder") fields.push({ kind: "text", name: "name", label: "文件名", value: this.#name });
    const options = this.#options.filters?.map(({ name, extensions }) => `${name} (*.${extensions.join(", *.")})`);
    if (options?.length)
      fields.push({ kind: "choice", name: "filter", label: "类型", value: `${this.#filterIndex}`, options });
    const path = this.#folder;
    const parent = dirname(path);
    return {
      title: this.#options.title ?? CONFIRM_LABELS[mode],
      detail: this.#complaint,
      fields,
      folder: { path, ...(parent !== path && { parent }), places, entries, emptyText, multiple: mode === "files" },
      buttons: this.#buttons,
      defaultButton: 0,
    };
  }

  /** Handles an answer. Returns the result, or undefined if the picker stays open. */
  async #act(answer: Exclude<FormAnswer, { kind: "dismissed" }>, entries: readonly FolderEntry[]) {
    const { folder = "", name = "", filter = "0" } = answer.values;
    this.#name = name;
    this.#filterIndex = Number(filter);
    const typedFolder = resolve(this.#folder, folder);
    if (answer.kind === "visit") return this.#enter(resolve(this.#folder, answer.folder));
    if (answer.kind === "field") return this.#enter(typedFolder);
    const pressed = this.#buttons[answer.index];
    if (pressed === CANCEL) return [];
    if (pressed === NEW_FOLDER) return this.#createFolder();
    const selected = answer.selected.flatMap((index) => entries[index] ?? []);
    const [first] = selected;
    const files = selected.filter(({ isFolder }) => !isFolder).map((entry) => resolve(this.#folder, entry.name));
    if (this.#mode === "folder") return this.#chooseFolder(first ? resolve(this.#folder, first.name) : typedFolder);
    if (files.length > 1) return files;
    if (first && files.length === 0) return this.#enter(resolve(this.#folder, first.name));
    if (name.trim() === "") return undefined;
    return this.#chooseFile(resolve(typedFolder, name));
  }

  async #enter(folder: string): Promise<undefined> {
    if ((await statusOf(folder))?.isDirectory()) this.#folder = folder;
    else this.#complaint = "找不到该文件夹。";
  }

  async #chooseFolder(folder: string): Promise<string[] | undefined> {
    await this.#enter(folder);
    return this.#complaint ? undefined : [folder];
  }

  async #chooseFile(path: string): Promise<string[] | undefined> {
    const status = await statusOf(path);
    if (status?.isDirectory()) {
      this.#name = "";
      return this.#enter(path);
    }
    if (this.#mode === "save") return this.#chooseSavePath(path);
    if (status) return [path];
    this.#complaint = "找不到该文件。";
    return undefined;
  }

  async #chooseSavePath(typed: string): Promise<string[] | undefined> {
    const path = passesFilter(typed, this.#filter) ? typed : `${typed}.${this.#filter?.extensions[0]}`;
    if (!(await this.#chooseFolder(dirname(path)))) {
      // People write dates in this way.
      if (this.#name.includes("/")) this.#complaint = '找不到该文件夹。名称不能包含 "/"，它用来分隔文件夹。';
      return undefined;
    }
    this.#name = basename(path);
    if (!isFileName(this.#name)) {
      this.#complaint = UNFIT_NAME;
      return undefined;
    }
    if (!(await statusOf(path))) return [path];
    const question = { title: "确认保存", message: `“${this.#name}”已存在。是否替换？`, buttons: ["替换", CANCEL] };
    const { button } = await messageBox(this.#ask, { ...question, type: "warning", defaultButton: 1 });
    return button === 0 ? [path] : undefined;
  }

  async #createFolder(): Promise<undefined> {
    const fields: FormField[] = [{ kind: "text", name: "name", label: "名称", value: "" }];
    const answer = await this.#ask({ title: NEW_FOLDER, fields, buttons: ["创建", CANCEL], defaultButton: 0 });
    const name = answer.kind === "button" && answer.index === 0 ? answer.values.name?.trim() : "";
    if (!name) return;
    if (!isFileName(name)) {
      this.#complaint = UNFIT_NAME;
      return;
    }
    const folder = join(this.#folder, name);
    try {
      await mkdir(folder);
      this.#folder = folder;
    } catch {
      this.#complaint = "无法创建该文件夹。";
    }
  }
}
