import { UniverInstanceType } from "@univerjs/core";
import {
  CURSOR_TYPE,
  type IRender,
  IRenderManagerService,
  type IShapeProps,
  type Scene,
  Shape,
  type UniverRenderingContext,
  type Vector2,
} from "@univerjs/engine-render";
import type { FWorksheet } from "@univerjs/sheets/facade";
import type { Disposer } from "./patches.ts";
import type { GridRuntime } from "./runtime.ts";

type Paint = (context: UniverRenderingContext) => void;

/** The layer above the cells and the selection, and below the headings. */
const LAYER = 2;
let made = 0;

/** A clickable area of the overlay. */
interface Button {
  readonly isAt: (x: number, y: number) => boolean;
  readonly press: () => void;
}

/** A shape that covers the whole sheet, but only reacts to clicks on its buttons. */
class Overlay extends Shape<IShapeProps> {
  readonly #paint: Paint;
  readonly #button: Button | undefined;

  constructor(paint: Paint, button?: Button) {
    const size = { left: 0, top: 0, width: Number.MAX_SAFE_INTEGER, height: Number.MAX_SAFE_INTEGER };
    super(`sheet-overlay-${++made}`, { ...size, evented: button !== undefined });
    this.#paint = paint;
    this.#button = button;
    if (!button) return;
    this.onPointerEnter$.subscribeEvent(() => this.getScene()?.setCursor(CURSOR_TYPE.POINTER));
    this.onPointerLeave$.subscribeEvent(() => this.getScene()?.resetCursor());
    // A button may appear under the pointer by the same press that selects its cell. Such a press doesn't count.
    let isPressed = false;
    this.onPointerDown$.subscribeEvent((_, state) => {
      isPressed = true;
      state.stopPropagation();
    });
    this.onClick$.subscribeEvent(() => {
      // The action is delayed. A popup that opens immediately would take the end of this click for one outside it, and
      // close.
      if (isPressed) setTimeout(button.press);
      isPressed = false;
    });
  }

  override isHit(place: Vector2): boolean {
    const { x, y } = this.getInverseCoord(place);
    return this.#button?.isAt(x, y) ?? false;
  }

  protected override _draw(context: UniverRenderingContext): void {
    context.save();
    this.#paint(context);
    context.restore();
  }
}

/** Calls `paint` whenever the sheet is drawn. Returns a function that ends this. */
export function paintOverSheet(
  { api, univer }: GridRuntime,
  sheet: FWorksheet,
  paint: (context: UniverRenderingContext, paintAgain: () => void) => void,
): () => void {
  const [unitId, sheetId] = [sheet.getWorkbook().getUnitId(), sheet.getSheetId()];
  const scene = univer.__getInjector().get(IRenderManagerService).getRenderById(unitId)?.scene;
  if (!scene) return () => {};
  return addOverlay(scene, (context) => {
    if (api.getActiveWorkbook()?.getActiveSheet().getSheetId() === sheetId) paint(context, () => scene.makeDirty());
  });
}

/** Calls `paint` whenever the visible sheet of any workbook is drawn. */
export function paintOverSheets(
  { api, univer }: GridRuntime,
  paint: (context: UniverRenderingContext, sheet: FWorksheet, paintAgain: () => void) => void,
  button?: Button,
): Disposer {
  const renders = univer.__getInjector().get(IRenderManagerService);
  function cover({ type, unitId, scene }: IRender): void {
    if (type !== UniverInstanceType.UNIVER_SHEET) return;
    const paintShown: Paint = (context) => {
      const workbook = api.getActiveWorkbook();
      if (workbook?.getId() === unitId) paint(context, workbook.getActiveSheet(), () => scene.makeDirty());
    };
    addOverlay(scene, paintShown, button);
  }
  for (const render of renders.getRenderAll().values()) cover(render);
  const created = renders.created$.subscribe(cover);
  return () => created.unsubscribe();
}

function addOverlay(scene: Scene, paint: Paint, button?: Button): Disposer {
  const overlay = new Overlay(paint, button);
  scene.addObject(overlay, LAYER);
  scene.makeDirty();
  return () => {
    overlay.dispose();
    scene.makeDirty();
  };
}
