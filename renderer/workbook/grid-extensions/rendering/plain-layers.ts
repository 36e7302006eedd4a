import { IRenderManagerService } from "@univerjs/engine-render";
import { type Disposer, type GridRuntime, wrapMethod } from "../../grid/index.ts";
import { isAtLongWork } from "../../view/index.ts";

/** Cells and headers. */
const KEPT_LAYERS = [0, 10];

/**
 * The grid would keep a picture of each of these, as large as itself. They hold up the first sight of a workbook longer
 * than they ever save, since what is slow to draw is kept by the viewports too.
 */
export function drawWithoutLayerCopies({ univer }: GridRuntime): Disposer {
  const renders = univer.__getInjector().get(IRenderManagerService);
  const created = renders.created$.subscribe(({ scene }) => {
    const kept = KEPT_LAYERS.filter((at) =>
      scene.getLayers().some((layer) => layer.zIndex === at && layer.isAllowCache()),
    );
    scene.disableLayerCache(...kept);
    // What is new to it stays so until it draws again.
    wrapMethod(scene, "render", (render) => (context) => {
      if (!isAtLongWork()) render(context);
    });
  });
  return () => created.unsubscribe();
}
