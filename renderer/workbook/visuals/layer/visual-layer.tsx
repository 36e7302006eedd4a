/** Draws all objects over the grid. They are repeated in each of the panes that frozen cells create. */
import { memo, type ReactNode, type UIEvent, useEffect, useLayoutEffect, useMemo, useRef } from "react";
import { createPortal } from "react-dom";
import { type CellPosition, retypedText, type VisualObject } from "../../../../shared/workbook/index.ts";
import { ShapeDrawing, Sparkline } from "../../../sheet-drawings/index.ts";
import { chartPalette } from "../../drawings/index.ts";
import { view } from "../../view/index.ts";
import { ChartDrawing } from "../charts/chart-drawing.tsx";
import { chartElementLabel } from "../charts/element-label.ts";
import { openVisualEditor, takesText, typeInShape } from "../editing/open-editor.tsx";
import { ShapeTextField } from "../editing/text-field.tsx";
import { placeCellPictures } from "../pictures/cell-pictures.ts";
import { WorkbookPicture } from "../pictures/workbook-picture.tsx";
import { sheetVisuals } from "../shown-visuals.ts";
import { type PlacedSparkline, placedSparklines, useSparklineValues } from "../sparklines/shown-sparklines.ts";
import { removeSparklines } from "../sparklines/sparkline-changes.ts";
import { SparklineControl } from "../sparklines/sparkline-control.tsx";
import { openSparklineDialog } from "../sparklines/sparkline-dialog.tsx";
import { t } from "../texts.ts";
import { type Box, boxOfArea, boxOfVisual, intersects } from "./placement.ts";
import type { Pane, Surface } from "./surface.ts";
import { uprightBox, VisualFrame } from "./visual-frame.tsx";
import { selectVisual, visualStore } from "./visual-store.ts";
import styles from "./visuals.module.css";

/**
 * The distance outside of the visible area within which objects are also drawn. So scrolling rarely has to draw new
 * ones.
 */
const AHEAD = 400;

/** The part of the sheet around a pane's view. It moves in steps, so that most scrolling leaves it the same. */
function nearbyBox({ originX, originY, width, height }: Pane, zoom: number): Box {
  const step = (length: number) => Math.floor(length / zoom / AHEAD) * AHEAD;
  return {
    left: step(-originX) - AHEAD,
    top: step(-originY) - AHEAD,
    width: step(width) + 3 * AHEAD,
    height: step(height) + 3 * AHEAD,
  };
}

/** Draws all visuals. `menu` is an object's context menu. */
export function VisualLayer({ menu }: { readonly menu: ReactNode }) {
  const surface = visualStore((state) => state.surface);
  const revision = visualStore((state) => state.revision);
  const host = useRef<HTMLDivElement>(undefined);
  host.current ??= Object.assign(document.createElement("div"), { className: styles.layer });
  const element = surface?.element;
  useEffect(() => {
    const layer = host.current;
    if (layer) element?.append(layer);
    return () => layer?.remove();
  }, [element]);
  const isMirrored = surface?.isMirrored ?? false;
  useLayoutEffect(() => void host.current?.toggleAttribute("data-mirrored", isMirrored), [isMirrored]);
  // Scrolling only changes the panes.
  const still = useUnscrolled(surface);
  if (!surface || !still || !host.current) return null;
  const panes = createPortal(
    surface.panes.map((pane) => {
      const { left, top, width, height } = nearbyBox(pane, surface.zoom);
      return (
        <div
          key={pane.key}
          className="visual-pane"
          style={{ left: pane.left, top: pane.top, width: pane.width, height: pane.height }}
          onWheel={(event) => passWheel(event, surface.canvas)}
        >
          <div
            className="visual-sheet"
            style={{ transform: `translate(${pane.originX}px, ${pane.originY}px) scale(${surface.zoom})` }}
          >
            <PaneContent surface={still} revision={revision} left={left} top={top} width={width} height={height} />
          </div>
        </div>
      );
    }),
    host.current,
  );
  return (
    <>
      {panes}
      {menu}
    </>
  );
}

function useUnscrolled(surface: Surface | undefined): Surface | undefined {
  const { canvas, sheetId, zoom, isMirrored, lines } = surface ?? {};
  const { rows, columns } = lines ?? {};
  // biome-ignore lint/correctness/useExhaustiveDependencies: the panes are left out on purpose
  return useMemo(() => surface, [canvas, sheetId, zoom, isMirrored, rows, columns]);
}

/** The grid scrolls also while the pointer is over an object. */
function passWheel(event: UIEvent, canvas: HTMLElement): void {
  if (event.nativeEvent instanceof WheelEvent) canvas.dispatchEvent(new WheelEvent("wheel", event.nativeEvent));
}

interface ContentProps extends Box {
  readonly surface: Surface;
  readonly revision: number;
}

const PaneContent = memo(function PaneContent({ surface, revision, ...seen }: ContentProps) {
  const { sheetId, lines } = surface;
  const lazy = view.lazyWorkbookRef.current;
  // biome-ignore lint/correctness/useExhaustiveDependencies: the journal may have changed at each revision
  const content = useMemo(
    () => ({
      visuals: sheetVisuals(view, sheetId),
      sparklines: lazy ? placedSparklines(lazy, sheetId) : [],
      pictures: lazy ? placeCellPictures(lazy, sheetId) : [],
    }),
    [lazy, sheetId, revision],
  );
  // The selected object stays drawn when it is scrolled out of view, since it has the focus.
  const selectedId = visualStore((state) => state.selectedId);
  const boxOfCell = ({ row, column }: CellPosition): Box | undefined => {
    if (row >= lines.rows.length || column >= lines.columns.length) return undefined;
    return boxOfArea(lines, mergedArea(sheetId, row, column));
  };
  return (
    <>
      {content.pictures.map((picture) => {
        const box = boxOfCell(picture);
        return (
          box &&
          intersects(box, seen) && (
            <div
              key={`${lazy?.file.sessionId}-${sheetId}-${picture.row}-${picture.column}-${picture.id}`}
              className="cell-picture"
              style={{ ...box }}
            >
              <WorkbookPicture file={lazy?.file} visual={picture} />
            </div>
          )
        );
      })}
      {content.sparklines.map((sparkline) => {
        const box = boxOfCell(sparkline);
        return (
          box &&
          intersects(box, seen) && (
            <div key={`${sparkline.group.id} ${sparkline.cell}`} className="sparkline-cell" style={{ ...box }}>
              <ShownSparkline sparkline={sparkline} sheetId={sheetId} revision={revision} />
            </div>
          )
        );
      })}
      {content.visuals.map((visual) => {
        const box = boxOfVisual(lines, visual);
        const isShown = intersects(box, seen) || visual.id === selectedId;
        return isShown && <ShownVisual key={visual.id} visual={visual} bounds={box} surface={surface} />;
      })}
    </>
  );
});

function mergedArea(sheetId: string, row: number, column: number) {
  const sheet = view.gridRef.current?.api.getActiveWorkbook()?.getSheetBySheetId(sheetId)?.getSheet();
  return sheet?.getMergedCell(row, column) ?? { startRow: row, endRow: row, startColumn: column, endColumn: column };
}

interface ShownSparklineProps {
  readonly sparkline: PlacedSparkline;
  readonly sheetId: string;
  readonly revision: number;
}

function ShownSparkline({ sparkline, sheetId, revision }: ShownSparklineProps) {
  const { group, cell, sourceRef, row, column } = sparkline;
  const values = useSparklineValues(sourceRef, revision);
  return (
    <SparklineControl
      cell={cell}
      source={sourceRef}
      onSelect={() => {
        selectVisual(undefined);
        view.gridRef.current?.api.getActiveWorkbook()?.getActiveSheet().getRange(row, column).activate();
      }}
      onOpenEditor={() => openSparklineDialog(group)}
      onRemove={() => removeSparklines(view, sheetId, group)}
    >
      <Sparkline values={values} type={group.type} color={group.color} negativeColor={group.negativeColor} />
    </SparklineControl>
  );
}

function withMoreText(shape: VisualObject, more: string): VisualObject {
  const text = (shape.text ?? "") + more;
  return { ...shape, text, ...(shape.paragraphs && { paragraphs: retypedText(shape.paragraphs, text) }) };
}

interface ShownVisualProps {
  readonly visual: VisualObject;
  readonly bounds: Box;
  readonly surface: Surface;
}

const KIND_NAMES = { chart: t.chart, image: t.picture, shape: t.shape } as const;

function ShownVisual({ visual, bounds, surface }: ShownVisualProps) {
  const isSelected = visualStore((state) => state.selectedId === visual.id);
  const element = visualStore((state) => (state.selectedId === visual.id ? state.element : undefined));
  const isTyping = visualStore(({ selectedId, typing }) => selectedId === visual.id && typing !== undefined);
  const composed = visualStore((state) => (state.selectedId === visual.id ? state.composed : ""));
  const { chart, kind } = visual;
  const palette = chartPalette(view.lazyWorkbookRef.current?.file);
  const title = chart?.title || visual.name || visual.text || "";
  const part = chart && element ? ` · ${chartElementLabel(t, element, chart)}` : "";
  return (
    <VisualFrame
      visual={visual}
      box={uprightBox(bounds, visual.rotation)}
      surface={surface}
      isSelected={isSelected}
      isTyping={isTyping}
      label={`${KIND_NAMES[kind]()}${title ? ` ${title}` : ""}${part}`}
      onEdit={() => openVisualEditor(visual, element)}
      onTyped={takesText(visual) ? (text) => typeInShape(visual, text) : undefined}
      onContextMenu={(menuAt) => visualStore.setState({ menuAt })}
    >
      {({ width, height }) =>
        chart ? (
          <ChartDrawing chart={chart} width={width} height={height} palette={palette} selected={element} />
        ) : kind === "image" ? (
          <WorkbookPicture file={view.lazyWorkbookRef.current?.file} visual={visual} />
        ) : (
          <ShapeDrawing
            shape={composed ? withMoreText(visual, composed) : visual}
            width={width}
            height={height}
            accent={palette[0] ?? "#4472c4"}
            field={isTyping ? (look) => <ShapeTextField visual={visual} look={look} /> : undefined}
          />
        )
      }
    </VisualFrame>
  );
}
