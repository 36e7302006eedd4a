/** Provides `alert`, `confirm` and `prompt` for a page in a frame, in which the browser's own have no effect. */
import { t } from "../texts.ts";

const LOOK = `dialog { width: min(360px, 80vw); padding: 20px; border: 0; border-radius: 12px; color: #1f2329; background: #fff; box-shadow: 0 8px 32px #0004; font: 14px/1.6 system-ui, sans-serif }
dialog::backdrop { background: #0005 } p { margin: 0 0 16px; overflow-wrap: anywhere; white-space: pre-wrap } footer { display: flex; justify-content: end; gap: 8px }
input { box-sizing: border-box; width: 100%; height: 32px; margin: 0 0 16px; padding: 0 8px; border: 1px solid #c9ced6; border-radius: 6px; font: inherit }
button { min-width: 64px; height: 32px; border: 1px solid #c9ced6; border-radius: 6px; color: inherit; background: none; font: inherit } button[value=ok] { border: 0; color: #fff; background: #0b62db }`;

/**
 * In the browser, these functions block the script until there is an answer, which isn't possible here. So a question
 * interrupts the event handler by throwing an error. After the answer, the same event is dispatched again, and this
 * time the question returns the answer at once. The answer is no if there was no action of the person, as when the page
 * is loaded, or if the handler has already changed the page, which would happen twice.
 */
export function dialogsScript(): string {
  return `if (parent !== window) {
  const unanswered = new Error("Waits for an answer");
  const changes = new MutationObserver(() => {});
  changes.observe(document, { childList: true, subtree: true });
  let answers = [], asked = 0, shown = Promise.resolve();
  const open = (kind, message, initial) => new Promise((resolve) => {
    const host = document.documentElement.appendChild(document.createElement("div"));
    for (const type of ["click", "keydown", "keyup", "input"]) host.addEventListener(type, (event) => event.stopPropagation());
    const root = host.attachShadow({ mode: "open" });
    root.innerHTML = ${JSON.stringify(`<style>${LOOK}</style><dialog aria-labelledby="message"><p id="message"></p><input aria-labelledby="message"><footer><button value="">${t.cancel()}</button><button value="ok">${t.ok()}</button></footer></dialog>`)};
    const [dialog, text, input, cancel, ok] = ["dialog", "p", "input", "button", "button[value=ok]"].map((name) => root.querySelector(name));
    text.textContent = message;
    input.value = initial ?? "";
    if (kind !== "prompt") input.remove();
    if (kind === "alert") cancel.remove();
    for (const button of [cancel, ok]) button.onclick = () => dialog.close(button.value);
    input.onkeydown = (event) => {
      if (event.key !== "Enter" || event.isComposing) return;
      // Otherwise the key would also press the button that gets the focus back.
      event.preventDefault();
      dialog.close("ok");
    };
    dialog.onclose = () => {
      host.remove();
      const isOk = dialog.returnValue === "ok";
      resolve(kind === "prompt" ? (isOk ? input.value : null) : isOk);
    };
    dialog.showModal();
    (kind === "prompt" ? input : ok).focus();
    input.select();
  });
  const show = (...question) => (shown = shown.then(() => open(...question)));
  const ask = (kind, message = "", initial = "") => {
    if (asked < answers.length) return answers[asked++];
    const { event } = window;
    if (!event || !navigator.userActivation.isActive || changes.takeRecords().length > 0)
      return kind === "prompt" ? null : false;
    const { target } = event, before = answers;
    event.preventDefault();
    event.stopImmediatePropagation();
    show(kind, message, initial).then((answer) => {
      answers = [...before, answer];
      asked = 0;
      try {
        target.dispatchEvent(new event.constructor(event.type, event));
      } finally {
        answers = [];
        asked = 0;
      }
    });
    throw unanswered;
  };
  const isOurs = (event) => {
    if ((event.error ?? event.reason) !== unanswered) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  addEventListener("error", isOurs);
  addEventListener("unhandledrejection", isOurs);
  window.confirm = (message) => ask("confirm", message);
  window.prompt = (message, initial) => ask("prompt", message, initial);
  // When an event is repeated, alerts before an answered question are not shown again.
  window.alert = (message = "") => void (asked < answers.length || show("alert", message));
}`;
}
