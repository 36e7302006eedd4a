import { DOCS_FORMULA_BAR_EDITOR_UNIT_ID_KEY, DOCS_NORMAL_EDITOR_UNIT_ID_KEY } from "@univerjs/core";
import { DocSelectionRenderService, IEditorService } from "@univerjs/docs-ui";
import { IRenderManagerService } from "@univerjs/engine-render";
import { IEditorBridgeService } from "@univerjs/sheets-ui";
import { type Disposer, wrapMethod } from "../formulas/engine/patches.ts";
import type { GridRuntime } from "../grid/runtime.ts";

/** Whoever clicks into the formula bar opens the cell editor too, which would take the keyboard a few frames later. */
export function keepFormulaBarFocus({ univer }: GridRuntime): Disposer {
  const injector = univer.__getInjector();
  const renders = injector.get(IRenderManagerService);
  const created = renders.created$.subscribe((render) => {
    if (render.unitId !== DOCS_NORMAL_EDITOR_UNIT_ID_KEY) return;
    wrapMethod(render.with(DocSelectionRenderService), "focus", (focus) => () => {
      const isInBar = injector.get(IEditorService).getFocusId() === DOCS_FORMULA_BAR_EDITOR_UNIT_ID_KEY;
      if (!isInBar || !injector.get(IEditorBridgeService).isVisible().visible) focus();
    });
  });
  return () => created.unsubscribe();
}
