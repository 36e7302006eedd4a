/** Draws forms and menus above a window's views. All texts are inserted as text and never as markup. */
import type { Point } from "../base/rectangles.ts";
import type { createFolderViews } from "./folder-view.page.ts";
import type { Form, FormAnswer, FormField, FormState, MenuItem } from "./form.ts";

/** Restores the focus of a view after a dialog, since the browser doesn't. */
interface FocusKeeper {
  remember(): void;
  restore(): void;
}

export function createForms(focus: FocusKeeper, makeFolderViews: typeof createFolderViews) {
  const dialog = document.body.appendChild(document.createElement("dialog"));
  let folderViews: ReturnType<typeof createFolderViews> | undefined;

  function showModal(modal: HTMLDialogElement): void {
    focus.remember();
    modal.addEventListener("close", focus.restore);
    keepKeys(modal);
    modal.showModal();
  }

  /** Keeps the focus in a dialog. A page behind it can request the focus, for example after it has loaded. */
  function keepKeys(modal: HTMLDialogElement): void {
    const open = new AbortController();
    let focused: EventTarget | null = null;
    const takeBack = () => {
      if (!modal.open || modal.contains(document.activeElement)) return;
      // When the dialog closes, the focus returns to this element.
      focus.remember();
      if (focused instanceof HTMLElement) focused.focus();
    };
    const note = ({ target }: FocusEvent) => {
      focused = target;
    };
    modal.addEventListener("focusin", note, { signal: open.signal });
    modal.addEventListener("close", () => open.abort(), { signal: open.signal });
    // The browser only knows the new focus afterwards. If it has moved to another program, nothing is changed.
    addEventListener("blur", () => setTimeout(takeBack), { signal: open.signal });
  }

  function element<Tag extends keyof HTMLElementTagNameMap>(
    tag: Tag,
    properties: Partial<HTMLElementTagNameMap[Tag]>,
    ...children: (Node | string)[]
  ): HTMLElementTagNameMap[Tag] {
    const made = Object.assign(document.createElement(tag), properties);
    made.append(...children);
    return made;
  }

  /** The folder view is created when it is first needed, since that takes time and most windows never show it. */
  function drawFolder(...args: Parameters<ReturnType<typeof createFolderViews>>) {
    folderViews ??= makeFolderViews(element);
    return folderViews(...args);
  }

  function control(field: FormField, report: () => void): HTMLInputElement | HTMLSelectElement {
    const { name } = field;
    if (field.kind === "checkbox") return element("input", { name, type: "checkbox", checked: field.checked });
    if (field.kind === "choice") {
      const options = field.options.map(
        (text, index) => new Option(text, `${index}`, false, `${index}` === field.value),
      );
      return element("select", { name, onchange: report }, ...options);
    }
    const input = element("input", { name, type: "text", value: field.value, spellcheck: false });
    input.onkeydown = (event) => {
      if (!field.reportsEnter || event.key !== "Enter" || event.isComposing) return;
      event.stopPropagation();
      report();
    };
    return input;
  }

  const entryOf = (input: HTMLInputElement | HTMLSelectElement) =>
    input instanceof HTMLInputElement && input.type === "checkbox" && !input.checked ? "" : input.value;

  function stemLength(fileName: string): number {
    const dot = fileName.lastIndexOf(".");
    return dot > 0 ? dot : fileName.length;
  }

  /** Shows a form and returns the answer. The dialog stays open until the next form or `endDialog`. */
  function ask(form: Form): Promise<FormAnswer> {
    return new Promise((resolve) => {
      // Until the next form or the end, the dialog shows what was answered already.
      const answer = (given: FormAnswer) => {
        dialog.ariaBusy = "true";
        resolve(given);
      };
      const { fields = [] } = form;
      const controls = fields.map((field) =>
        control(field, () => answer({ kind: "field", name: field.name, ...state() })),
      );
      const radios = (form.options ?? []).map((_, index) =>
        element("input", { name: "option", type: "radio", value: `${index}`, checked: index === 0 }),
      );
      const state = (): FormState => ({
        values: Object.fromEntries(
          [...controls, ...radios.filter(({ checked }) => checked)].map((input) => [input.name, entryOf(input)]),
        ),
        selected: folder?.selected() ?? [],
      });
      const press = (index: number) => answer({ kind: "button", index, ...state() });
      const name = controls.find((input) => input.name === "name");
      const folder =
        form.folder &&
        drawFolder(form.folder, {
          visit: (path) => answer({ kind: "visit", folder: path, ...state() }),
          confirm: () => press(form.defaultButton),
          fileSelected: (fileName) => {
            if (name) name.value = fileName;
          },
        });
      name?.addEventListener("input", () => folder?.follow(name.value));
      const labels = controls.map((input, index) => {
        const text = fields[index]?.label ?? "";
        return input.type === "checkbox" ? element("label", {}, input, text) : element("label", {}, text, input);
      });
      const buttons = form.buttons.map((text, index) =>
        element(
          "button",
          { className: index === form.defaultButton ? "default" : "", onclick: () => press(index) },
          text,
        ),
      );
      // If the person opens folders with the keyboard, the focus stays in the list.
      const wasInFolder = document.activeElement?.closest(".folder") != null;
      const detail = form.detail ? [element("p", { className: "detail" }, form.detail)] : [];
      dialog.replaceChildren(
        element("h1", {}, form.title),
        ...(form.message ? [element("p", {}, form.message)] : []),
        ...(folder ? [] : detail),
        ...radios.map((radio, index) => element("label", {}, radio, form.options?.[index] ?? "")),
        ...(folder
          ? [element("div", { className: "location" }, folder.up, ...labels.slice(0, 1)), folder.element]
          : labels.slice(0, 1)),
        ...labels.slice(1),
        ...(folder ? detail : []),
        element("footer", {}, ...buttons),
      );
      dialog.ariaBusy = null;
      dialog.dataset.tone = form.tone ?? "info";
      dialog.style.colorScheme = form.colorScheme ?? "";
      dialog.onkeydown = ({ key, isComposing, target }) => {
        if (key !== "Enter" || isComposing || target instanceof HTMLButtonElement) return;
        press(form.defaultButton);
      };
      dialog.oncancel = () => answer({ kind: "dismissed" });
      if (!dialog.open) showModal(dialog);
      const first = folder && wasInFolder ? folder : (name ?? radios[0] ?? folder ?? buttons[form.defaultButton]);
      first?.focus();
      // Typing replaces the name, but not its extension.
      if (first === name && name instanceof HTMLInputElement) name.setSelectionRange(0, stemLength(name.value));
    });
  }

  /** The menu is modal, so that a click on a view behind it closes it. */
  function showMenu(items: readonly MenuItem[], at: Point): Promise<number | null> {
    return new Promise((answer) => {
      const holder = document.body.appendChild(document.createElement("dialog"));
      const entries = items.map((item, index) =>
        item === "separator"
          ? element("hr", {})
          : element("button", { disabled: item.enabled === false, onclick: () => answer(index) }, item.label),
      );
      holder.append(element("menu", {}, ...entries));
      holder.onkeydown = ({ key }) => {
        const choices = [...holder.querySelectorAll<HTMLElement>("button:enabled")];
        const step = { ArrowDown: 1, ArrowUp: -1 }[key];
        if (step)
          choices.at((choices.findIndex((choice) => choice.matches(":focus")) + step) % choices.length)?.focus();
      };
      holder.onclick = () => holder.close();
      holder.onclose = () => {
        holder.remove();
        answer(null);
      };
      showModal(holder);
      holder.style.left = `${Math.max(0, Math.min(at.x, innerWidth - holder.offsetWidth))}px`;
      holder.style.top = `${Math.max(0, Math.min(at.y, innerHeight - holder.offsetHeight))}px`;
    });
  }

  return { ask, showMenu, endDialog: () => dialog.close() };
}
