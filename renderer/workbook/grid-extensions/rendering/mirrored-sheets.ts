/**
 * Draws sheets from right to left, with the first column at the right. The grid itself always draws it at the left. The
 * whole canvas is mirrored, including headings, selection and pointer positions. Texts and pictures are mirrored back,
 * so that people can read them.
 */
import {
  HorizontalAlign,
  ICommandService,
  IUniverInstanceService,
  UniverInstanceType,
  type Workbook,
} from "@univerjs/core";
import { Documents, IRenderManagerService, type Scene, UniverRenderingContext2D } from "@univerjs/engine-render";
import { SetWorksheetRightToLeftCommand, SetWorksheetRightToLeftMutation } from "@univerjs/sheets";
import {
  ICellEditorManagerService,
  SheetCanvasPopManagerService,
  SheetSkeletonManagerService,
} from "@univerjs/sheets-ui";
import { isRecord } from "../../../../shared/index.ts";
import { type Disposer, type GridRuntime, whenSheetsStart, wrapMethod } from "../../grid/index.ts";

interface Sides {
  readonly left: number;
  readonly right: number;
  readonly top: number;
  readonly bottom: number;
}

let isMirroring = false;
let isPatched = false;

function mirroredBack(context: UniverRenderingContext2D, center: number, draw: () => void): void {
  isMirroring = false;
  context.save();
  context.translate(2 * center, 0);
  context.scale(-1, 1);
  try {
    draw();
  } finally {
    context.restore();
    isMirroring = true;
  }
}

function centerOfText(context: UniverRenderingContext2D, text: string, x: number): number {
  const half = context.measureText(text).width / 2;
  if (context.textAlign === "center") return x;
  return context.textAlign === "right" || context.textAlign === "end" ? x - half : x + half;
}

/** Patches the drawing methods that all canvases share. They only change while a mirrored sheet is being drawn. */
function patchDrawing(): void {
  if (isPatched) return;
  isPatched = true;
  const drawing = UniverRenderingContext2D.prototype;
  const { fillText, drawImage } = drawing;
  drawing.fillText = function (text, x, y, maxWidth) {
    const draw = () => fillText.call(this, text, x, y, maxWidth);
    if (isMirroring) mirroredBack(this, centerOfText(this, text, x), draw);
    else draw();
  };
  drawing.drawImage = function (...args: Parameters<typeof drawImage>) {
    const [image, x, , width = 0] = args;
    const draw = () => drawImage.apply(this, args);
    // Only pictures are mirrored back. Other canvases are cached parts of the sheet.
    if (isMirroring && image instanceof HTMLImageElement && args.length === 5)
      mirroredBack(this, Number(x) + Number(width) / 2, draw);
    else draw();
  };
  const { draw } = Documents.prototype;
  Documents.prototype.draw = function (context, bounds) {
    if (isMirroring) mirroredBack(context, this.width / 2, () => draw.call(this, context, bounds));
    else draw.call(this, context, bounds);
  };
}

/** The alignment with which a text has to be drawn on a mirrored canvas so that it appears with the given one. */
export function mirroredAlignment(alignment: HorizontalAlign): HorizontalAlign {
  if (alignment === HorizontalAlign.LEFT) return HorizontalAlign.RIGHT;
  return alignment === HorizontalAlign.RIGHT ? HorizontalAlign.LEFT : alignment;
}

export function installMirroredSheets(runtime: GridRuntime): Disposer {
  patchDrawing();
  const injector = runtime.univer.__getInjector();
  const workbooks = injector.get(IUniverInstanceService);
  const renders = injector.get(IRenderManagerService);
  const isMirrored = (unitId: string) =>
    Boolean(
      workbooks.getUnit<Workbook>(unitId, UniverInstanceType.UNIVER_SHEET)?.getActiveSheet(true)?.isRightToLeft(),
    );

  function follow(unitId: string, scene: Scene): void {
    wrapMethod(scene, "render", (render) => (context) => {
      const mirrors = isMirrored(unitId);
      const canvas = scene.getEngine()?.getCanvasElement();
      const transform = mirrors ? "scaleX(-1)" : "";
      if (canvas && canvas.style.transform !== transform) canvas.style.transform = transform;
      isMirroring = mirrors;
      try {
        render(context);
      } finally {
        isMirroring = false;
      }
    });
  }
  // The grid contains these commands, but doesn't register them.
  const commands = injector.get(ICommandService);
  const mirrorCommands = [
    commands.registerCommand(SetWorksheetRightToLeftCommand),
    commands.registerCommand(SetWorksheetRightToLeftMutation),
    commands.onCommandExecuted(({ id, params }) => {
      if (id !== SetWorksheetRightToLeftMutation.id || !isRecord(params)) return;
      const render = renders.getRenderById(String(params.unitId));
      // The cached layout of texts has the previous alignment.
      const skeleton = render?.with(SheetSkeletonManagerService).getSkeleton(String(params.subUnitId));
      skeleton?.resetCache();
      skeleton?.makeDirty(true);
      render?.mainComponent?.makeForceDirty();
      render?.scene.makeDirty();
    }),
  ];
  const created = renders.created$.subscribe(({ unitId, type, scene }) => {
    if (type === UniverInstanceType.UNIVER_SHEET) follow(unitId, scene);
  });

  /** The canvas of a mirrored sheet, for elements that lie over it and aren't mirrored themselves. */
  function canvasBelow(): HTMLElement | undefined {
    const unitId = workbooks.getCurrentUnitOfType(UniverInstanceType.UNIVER_SHEET)?.getUnitId();
    return unitId && isMirrored(unitId) ? renders.getRenderById(unitId)?.engine.getCanvasElement() : undefined;
  }
  const restoreOverlays = whenSheetsStart(runtime, () => {
    const popups = injector.get(SheetCanvasPopManagerService);
    const positionOf = Reflect.get(popups, "_calcCellPositionByCell") as (...args: unknown[]) => Sides;
    Reflect.set(popups, "_calcCellPositionByCell", (...args: unknown[]): Sides => {
      const position = positionOf.apply(popups, args);
      const canvas = canvasBelow()?.getBoundingClientRect();
      if (!canvas) return position;
      const mirrored = (x: number) => canvas.left + canvas.right - x;
      return { ...position, left: mirrored(position.right), right: mirrored(position.left) };
    });
    const restoreEditor = wrapMethod(injector.get(ICellEditorManagerService), "setState", (setState) => (state) => {
      const width = canvasBelow()?.getBoundingClientRect().width;
      const { startX, endX } = state;
      if (width === undefined || startX === undefined || endX === undefined) return setState(state);
      setState({ ...state, startX: width - endX, endX: width - startX });
    });
    return () => {
      restoreEditor();
      Reflect.deleteProperty(popups, "_calcCellPositionByCell");
    };
  });
  return () => {
    created.unsubscribe();
    for (const one of mirrorCommands) one.dispose();
    restoreOverlays();
  };
}
