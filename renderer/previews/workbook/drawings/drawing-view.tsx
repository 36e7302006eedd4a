import { type CSSProperties, createElement, type ReactNode } from "react";
import { ShapeDrawing } from "../../../sheet-drawings/index.ts";
import type { Drawing, MathPiece } from "../protocol.ts";

/** The colour of lines without one of their own. */
const ACCENT = "#4472c4";

function Equation({ piece }: { readonly piece: MathPiece }): ReactNode {
  if (typeof piece === "string") return piece;
  // biome-ignore lint/suspicious/noArrayIndexKey: a piece is known by its place
  const pieces = piece.pieces.map((one, at) => <Equation key={at} piece={one} />);
  return createElement(piece.name, piece.attributes, ...pieces);
}

export function DrawingView({ drawing }: { readonly drawing: Drawing }) {
  const { visual, box } = drawing;
  const { rotation, flipH, flipV, name = "" } = visual;
  const style: CSSProperties = {
    ...box,
    ...(rotation && { rotate: `${rotation}deg` }),
    ...(drawing.kind === "picture" && (flipH || flipV) && { scale: `${flipH ? -1 : 1} ${flipV ? -1 : 1}` }),
  };
  return (
    <div className="sheet-drawing" style={style}>
      {drawing.kind === "picture" ? (
        <img src={drawing.address} alt={visual.chart?.title || name} />
      ) : (
        <ShapeDrawing shape={visual} width={box.width} height={box.height} accent={ACCENT} />
      )}
      {drawing.kind === "shape" && drawing.equation && (
        <div className="shape-equation">
          <Equation piece={drawing.equation} />
        </div>
      )}
    </div>
  );
}
