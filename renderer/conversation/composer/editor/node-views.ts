import { keydownHandler } from "prosemirror-keymap";
import { type Command, TextSelection } from "prosemirror-state";
import type { NodeViewConstructor } from "prosemirror-view";
import { isComposing, toast } from "../../../ui-kit/index.ts";
import { classifyComposerFiles } from "../../attachments/index.ts";
import { resolveLocalFilePath } from "../../desktop/index.ts";
import { skillCatalogue, skillLabel } from "../../extensions/index.ts";
import { t } from "../texts.ts";
import styles from "./editor.module.css";
import { HISTORY_KEYS, removeToken } from "./edits.ts";
import { type Placeholder, placeholderText } from "./template.ts";

type Tag = "span" | "button" | "input";

function element<Name extends Tag>(tag: Name, properties: Partial<HTMLElementTagNameMap[Name]>) {
  const made = document.createElement(tag);
  Object.assign(made, properties);
  return made;
}

const token: NodeViewConstructor = ({ attrs: { kind, label } }, view, getPos) => {
  const dom = element("span", { className: styles.token, textContent: label });
  Object.assign(dom.dataset, { tokenType: kind === "skill" ? "skill" : "quick-action" });
  if (kind === "skill") {
    const show = () => {
      dom.textContent = skillLabel(label);
    };
    show();
    return { dom, ignoreMutation: () => true, destroy: skillCatalogue.useCatalogue.subscribe(show) };
  }
  const remove = element("button", { type: "button", textContent: "×", ariaLabel: `${t.remove()} ${label}` });
  remove.onclick = () => {
    view.dispatch(removeToken(view.state, getPos() ?? 0));
    view.focus();
  };
  dom.append(remove);
  return { dom, stopEvent: ({ target }) => target === remove };
};

function filePicker({ formats, formatsExclude }: Placeholder & { type: "file" }, pick: (paths: string) => void) {
  const input = element("input", { type: "file", multiple: true });
  input.onchange = async () => {
    const files = [...(input.files ?? [])];
    const { accepted } = classifyComposerFiles(
      files,
      formatsExclude ? { excludedFormats: formats } : { allowedFormats: formats },
    );
    const paths = await Promise.all(files.map((file) => accepted.includes(file) && resolveLocalFilePath(file)));
    const refused = files.filter((_, index) => !paths[index]).map(({ name }) => name);
    if (refused.length > 0) toast(t.refusedFiles({ names: refused.join("、") }), { tone: "warning" });
    if (refused.length < files.length) pick(paths.filter(Boolean).join("、"));
  };
  return element("button", { type: "button", textContent: t.chooseFile(), onclick: () => input.click() });
}

const placeholder: NodeViewConstructor = (node, view, getPos) => {
  const blank: Placeholder = node.attrs.placeholder;
  const dom = element("span", { className: styles.blank });
  const input = element("input", { placeholder: blank.defaultText, ariaLabel: blank.defaultText });
  const store = (typed: string) => view.dispatch(view.state.tr.setNodeAttribute(getPos() ?? 0, "typed", typed));
  function show(typed: string | null) {
    const text = placeholderText(blank, typed);
    if (input.value !== text) input.value = text;
    dom.dataset.text = text || blank.defaultText;
  }
  input.oninput = () => store(input.value);
  /**
   * Enter in a blank moves the caret behind it. It must not send the message while the person is still filling in
   * blanks.
   */
  const leave: Command = ({ tr }, dispatch) => {
    dispatch?.(tr.setSelection(TextSelection.create(tr.doc, (getPos() ?? 0) + 1)));
    view.focus();
    return true;
  };
  const handleKey = keydownHandler({ ...HISTORY_KEYS, Enter: leave });
  input.onkeydown = (event) => {
    if (isComposing(event) || !handleKey(view, event)) return;
    event.preventDefault();
    // Undoing may have removed the blank that had the focus.
    if (!input.isConnected) view.focus();
  };
  dom.append(input);
  show(node.attrs.typed);
  const whole = element("span", { className: styles.token });
  whole.append(dom, ...(blank.type === "file" ? [filePicker(blank, store)] : []));
  return {
    dom: whole,
    update(next) {
      if (next.attrs.placeholder !== blank) return false;
      show(next.attrs.typed);
      return true;
    },
    stopEvent: () => true,
    ignoreMutation: () => true,
  };
};

export const NODE_VIEWS = { token, placeholder };

/**
 * Selects the words of the first blank, so that typing replaces them. Blanks for files are passed over if there are
 * others.
 */
export function selectFirstBlank(editor: HTMLElement | undefined): void {
  const blanks = [...(editor?.querySelectorAll("input") ?? [])];
  const first = blanks.find(({ value }) => value !== "") ?? blanks[0];
  first?.focus();
  first?.select();
}
