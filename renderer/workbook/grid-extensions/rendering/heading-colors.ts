/** Draws the row and column headings in the colours of the dark theme. The cells stay light. */
import { UniverInstanceType } from "@univerjs/core";
import { ColumnHeaderLayout, IRenderManagerService, Rect, RowHeaderLayout } from "@univerjs/engine-render";
import { SHEET_VIEW_KEY } from "@univerjs/sheets-ui";
import type { Disposer, GridRuntime } from "../../grid/index.ts";

interface HeadingColors {
  readonly fontColor: string;
  readonly backgroundColor: string;
  readonly borderColor: string;
}

/** The colours of the headings. Undefined for the grid's own. */
let colors: HeadingColors | undefined;
let isPatched = false;

function readTheme(): void {
  const root = document.documentElement;
  const style = getComputedStyle(root);
  const token = (name: string) => style.getPropertyValue(name).trim();
  colors =
    root.dataset.theme === "dark"
      ? {
          fontColor: token("--ui-text-2"),
          backgroundColor: token("--ui-surface"),
          borderColor: token("--ui-line"),
        }
      : undefined;
}

function patchHeadings(): void {
  if (isPatched) return;
  isPatched = true;
  for (const { prototype } of [ColumnHeaderLayout, RowHeaderLayout]) {
    const { getHeaderStyle } = prototype;
    prototype.getHeaderStyle = function (sheetId) {
      return { ...getHeaderStyle.call(this as never, sheetId), ...colors };
    };
  }
}

export function installHeadingColors({ univer }: GridRuntime): Disposer {
  patchHeadings();
  const renders = univer.__getInjector().get(IRenderManagerService);
  const cornerFills = new WeakMap<Rect, string | undefined>();

  function paint(): void {
    for (const { type, components, scene } of renders.getRenderAll().values()) {
      if (type !== UniverInstanceType.UNIVER_SHEET) continue;
      const corner = components.get(SHEET_VIEW_KEY.LEFT_TOP);
      if (corner instanceof Rect) {
        if (!cornerFills.has(corner)) cornerFills.set(corner, corner.fill?.toString());
        corner.setProps({ fill: colors?.backgroundColor ?? cornerFills.get(corner) });
      }
      for (const key of [SHEET_VIEW_KEY.ROW, SHEET_VIEW_KEY.COLUMN]) components.get(key)?.makeDirty(true);
      scene.makeDirty();
    }
  }
  const follow = () => {
    readTheme();
    paint();
  };
  readTheme();
  const watching = new MutationObserver(follow);
  watching.observe(document.documentElement, { attributeFilter: ["data-theme"] });
  // The headings of a new workbook exist only from the next frame on.
  const created = renders.created$.subscribe(() => requestAnimationFrame(paint));
  return () => {
    watching.disconnect();
    created.unsubscribe();
  };
}
