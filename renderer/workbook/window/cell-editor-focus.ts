import { DOCS_FORMULA_BAR_EDITOR_UNIT_ID_KEY, DOCS_NORMAL_EDITOR_UNIT_ID_KEY } from "@univerjs/core";
import { DocSelectionRenderService, IEditorService } from "@univerjs/docs-ui";
import { IRenderManagerService } from "@univerjs/engine-render";
import { IEditorBridgeService } from "@univerjs/sheets-ui";
import { isTextField } from "../../ui-kit/index.ts";
import { type Disposer, type GridRuntime, inReverse, wrapMethod } from "../grid/index.ts";
import { isEarlyField } from "./early-field.ts";

/** A field of the page's own, such as the name box. */
function isFieldBeside(host: HTMLElement, element: Element | null): element is HTMLElement {
  return element instanceof HTMLElement && isTextField(element) && !host.contains(element) && !isEarlyField(element);
}

/**
 * The grid gives its cell editor the keyboard whenever it looks at a cell anew: once a workbook has opened, after an
 * agent's change, or a few frames after a click into the formula bar. Whoever is writing elsewhere by then goes on there.
 */
export function keepFocusElsewhere({ univer }: GridRuntime, host: HTMLElement): Disposer {
  const injector = univer.__getInjector();
  const isInFormulaBar = () =>
    injector.get(IEditorService).getFocusId() === DOCS_FORMULA_BAR_EDITOR_UNIT_ID_KEY &&
    injector.get(IEditorBridgeService).isVisible().visible;
  const created = injector.get(IRenderManagerService).created$.subscribe((render) => {
    if (render.unitId !== DOCS_NORMAL_EDITOR_UNIT_ID_KEY) return;
    wrapMethod(render.with(DocSelectionRenderService), "focus", (focus) => () => {
      if (!isInFormulaBar() && !isFieldBeside(host, document.activeElement)) focus();
    });
  });
  // The grid asks for the keyboard before the browser has taken it from the field.
  const leaveField = () => {
    const { activeElement } = document;
    if (isFieldBeside(host, activeElement)) activeElement.blur();
  };
  host.addEventListener("pointerdown", leaveField, { capture: true });
  return inReverse([
    () => created.unsubscribe(),
    () => host.removeEventListener("pointerdown", leaveField, { capture: true }),
  ]);
}
