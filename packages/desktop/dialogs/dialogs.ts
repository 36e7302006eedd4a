/** Message boxes and file pickers. Each is modal within a window; without an owner it gets a window of its own. */
import type { Size } from "../base/rectangles.ts";
import { FilePicker, type PickerOptions } from "./file-picker.ts";
import type { AskUser, ColorScheme } from "./form.ts";
import { type MessageBoxAnswer, type MessageBoxOptions, messageBox } from "./message-box.ts";

/** A `DesktopWindow`. */
interface DialogOwner {
  readonly isDestroyed: boolean;
  converse<Result>(dialog: (ask: AskUser) => Promise<Result>): Promise<Result>;
  destroy(): void;
}

export interface OpenDialogOptions extends PickerOptions {
  /** One file by default. */
  readonly choose?: "file" | "files" | "folder";
}

const MESSAGE_WINDOW: Size = { width: 520, height: 320 };
/** Its frame takes some of that. */
const PICKER_WINDOW: Size = { width: 760, height: 740 };

export class Dialogs {
  /** For a program with a theme of its own. Without it, dialogs look as the system does. */
  colorScheme: ColorScheme | undefined;
  readonly #openWindow: (size: Size) => Promise<DialogOwner>;

  /** @internal */
  constructor(openWindow: (size: Size) => Promise<DialogOwner>) {
    this.#openWindow = openWindow;
  }

  showMessageBox(options: MessageBoxOptions, owner?: DialogOwner): Promise<MessageBoxAnswer> {
    return this.#hold(owner, MESSAGE_WINDOW, (ask) => messageBox(ask, options));
  }

  /** The chosen paths; none when the user cancelled. */
  showOpenDialog(options: OpenDialogOptions, owner?: DialogOwner): Promise<string[]> {
    return this.#hold(owner, PICKER_WINDOW, (ask) => new FilePicker(ask, options.choose ?? "file", options).run());
  }

  /** The chosen path, with the filter's extension; the user has agreed to replace a file that is there. */
  async showSaveDialog(options: PickerOptions, owner?: DialogOwner): Promise<string | undefined> {
    const [path] = await this.#hold(owner, PICKER_WINDOW, (ask) => new FilePicker(ask, "save", options).run());
    return path;
  }

  async #hold<Result>(owner: DialogOwner | undefined, size: Size, dialog: (ask: AskUser) => Promise<Result>) {
    const themed = (ask: AskUser) =>
      dialog((form) => ask(this.colorScheme ? { ...form, colorScheme: this.colorScheme } : form));
    if (owner && !owner.isDestroyed) return owner.converse(themed);
    const window = await this.#openWindow(size);
    return window.converse(themed).finally(() => window.destroy());
  }
}
