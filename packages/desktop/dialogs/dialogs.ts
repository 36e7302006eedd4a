/** Shows message boxes and file pickers. They block a window, or have a window of their own if there is no owner. */
import { dirname } from "node:path";
import type { Size } from "../base/rectangles.ts";
import { fileStatus } from "../system/file-checks.ts";
import { userFolder } from "../system/user-folders.ts";
import { FilePicker, type PickerMode, type PickerOptions } from "./file-picker.ts";
import type { AskUser, ColorScheme, PickFiles } from "./form.ts";
import { type MessageBoxAnswer, type MessageBoxOptions, messageBox } from "./message-box.ts";

type Dialog<Result> = (ask: AskUser, pickFiles: PickFiles) => Promise<Result>;

/** A `DesktopWindow`. */
interface DialogOwner {
  readonly isDestroyed: boolean;
  converse<Result>(dialog: Dialog<Result>): Promise<Result>;
  destroy(): void;
}

export interface OpenDialogOptions extends PickerOptions {
  /** What the person can choose: one file by default. */
  readonly choose?: "file" | "files" | "folder";
}

const MESSAGE_WINDOW: Size = { width: 520, height: 320 };
/** The picker's window, including its frame. */
const PICKER_WINDOW: Size = { width: 760, height: 740 };

export class Dialogs {
  /** The theme of the dialogs. By default, it is that of the system. */
  colorScheme: ColorScheme | undefined;
  readonly #openWindow: (size: Size) => Promise<DialogOwner>;
  #lastFolder: string | undefined;
  /** The last path that was chosen for saving. The file may not exist, since the save can have failed. */
  #lastSave: string | undefined;
  #hasSystemPicker = true;

  /** @internal */
  constructor(openWindow: (size: Size) => Promise<DialogOwner>) {
    this.#openWindow = openWindow;
  }

  showMessageBox(options: MessageBoxOptions, owner?: DialogOwner): Promise<MessageBoxAnswer> {
    return this.#hold(owner, MESSAGE_WINDOW, (ask) => messageBox(ask, options));
  }

  /** Shows a picker for opening. Returns the chosen paths, or an empty list if the person has cancelled. */
  showOpenDialog(options: OpenDialogOptions, owner?: DialogOwner): Promise<string[]> {
    return this.#pick(options.choose ?? "file", options, owner);
  }

  /**
   * Shows a picker for saving. Returns the chosen path with the filter's extension. If the file exists, the person has
   * agreed to replace it.
   */
  async showSaveDialog(options: PickerOptions, owner?: DialogOwner): Promise<string | undefined> {
    const [path] = await this.#pick("save", options, owner);
    return path;
  }

  /**
   * Shows a picker. The first one starts in the person's documents, and later ones in the last folder, unless that was
   * chosen for a file that couldn't be saved there.
   */
  async #pick(mode: PickerMode, options: PickerOptions, owner: DialogOwner | undefined): Promise<string[]> {
    if (this.#lastSave && (await fileStatus(this.#lastSave))) this.#lastFolder = dirname(this.#lastSave);
    this.#lastSave = undefined;
    const start = this.#lastFolder ?? userFolder("documents");
    const paths = await this.#hold(owner, PICKER_WINDOW, async (ask, pickFiles) => {
      const picked = await this.#pickBySystem(mode, options, pickFiles);
      return picked ?? new FilePicker(ask, mode, options, start).run();
    });
    const [path] = paths;
    if (mode === "save") this.#lastSave = path;
    else if (path !== undefined) this.#lastFolder = mode === "folder" ? path : dirname(path);
    return paths;
  }

  /** The browser can only show the system's dialog for opening files. It remembers the last folder itself. */
  async #pickBySystem(mode: PickerMode, { filters = [] }: PickerOptions, pickFiles: PickFiles) {
    if (!this.#hasSystemPicker || mode === "save" || mode === "folder") return undefined;
    const extensions = [...new Set(filters.flatMap((filter) => filter.extensions))];
    const paths = await pickFiles({ extensions, multiple: mode === "files" });
    this.#hasSystemPicker = paths !== undefined;
    return paths;
  }

  async #hold<Result>(owner: DialogOwner | undefined, size: Size, dialog: Dialog<Result>) {
    const themed: Dialog<Result> = (ask, pickFiles) =>
      dialog((form) => ask(this.colorScheme ? { ...form, colorScheme: this.colorScheme } : form), pickFiles);
    if (owner && !owner.isDestroyed) return owner.converse(themed);
    const window = await this.#openWindow(size);
    return window.converse(themed).finally(() => window.destroy());
  }
}
