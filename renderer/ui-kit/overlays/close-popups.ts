/** Closes all menus and pop-ups, including those of other libraries. Dialogs stay open. */
export function closePopups(): void {
  const press = { bubbles: true, button: 0 };
  document.body.dispatchEvent(new PointerEvent("pointerdown", { ...press, pointerType: "mouse" }));
  document.body.dispatchEvent(new MouseEvent("mousedown", press));
  document.body.dispatchEvent(new PointerEvent("pointerup", { ...press, pointerType: "mouse" }));
  document.body.dispatchEvent(new MouseEvent("mouseup", press));
  document.body.dispatchEvent(new MouseEvent("click", press));
}
