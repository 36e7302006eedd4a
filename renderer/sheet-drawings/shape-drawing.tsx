/** Draws a shape of a sheet: its outline as SVG, and its text above it. */
import type { CSSProperties, ReactNode } from "react";
import {
  connectorBezier,
  connectorPoints,
  isConnectorPreset,
  type PresetPaths,
  presetPath,
  presetTextMargins,
} from "../../ooxml/drawing/portable.ts";
import type { VisualObject } from "../../shared/workbook/index.ts";
import { arrowHeadPath, roundPathCoord, shapeOutlinePath } from "./shape-outline.ts";

export type ShapeParagraph = NonNullable<VisualObject["paragraphs"]>[number];

export interface TextLook {
  readonly box: CSSProperties;
  readonly paragraphs: readonly ShapeParagraph[];
}

interface Props {
  readonly shape: VisualObject;
  readonly width: number;
  readonly height: number;
  /** The accent colour of the workbook's theme, which new lines have. */
  readonly accent: string;
  /** Replaces the text while it is being edited. */
  readonly field?: ((look: TextLook) => ReactNode) | undefined;
}

const PX_PER_PT = 4 / 3;
const HEAD_SIZE = 8;

function outlineOf({ customPath, shapeType = "rect" }: VisualObject, w: number, h: number): PresetPaths {
  if (customPath) {
    const { d, fillD } = customPath;
    return fillD ? { fillPath: fillD, strokePath: d } : { path: d };
  }
  return (
    presetPath(shapeType, w, h) ?? { path: shapeOutlinePath(shapeType, w, h) ?? shapeOutlinePath("rect", w, h) ?? "" }
  );
}

export function ShapeDrawing({ shape, width, height, accent, field }: Props) {
  const { shapeType = "rect", customPath, id } = shape;
  const isLine = !customPath && (isConnectorPreset(shapeType) || shapeType.startsWith("line"));
  const gradient = `fill-${id}`;
  const scale = customPath ? `scale(${width / customPath.width} ${height / customPath.height})` : undefined;
  const paths = isLine ? undefined : outlineOf(shape, width, height);
  const isNew = shape.drawingPath === undefined && shape.name !== "TextBox";
  const stroke = strokeOf(shape, isLine || isNew ? accent : undefined);
  const fill = customPath?.strokeOnly ? "none" : shape.fillGradient ? `url(#${gradient})` : (shape.fillColor ?? "none");
  const mirrored =
    shape.flipH || shape.flipV
      ? `translate(${shape.flipH ? width : 0} ${shape.flipV ? height : 0}) scale(${shape.flipH ? -1 : 1} ${shape.flipV ? -1 : 1})`
      : undefined;
  return (
    <div className="shape-drawing">
      <svg width={width} height={height} viewBox={`0 0 ${width} ${height}`} overflow="visible" aria-hidden="true">
        {shape.fillGradient && <Gradient id={gradient} gradient={shape.fillGradient} />}
        {isLine ? (
          <LineDrawing shape={shape} width={width} height={height} stroke={stroke} />
        ) : (
          <g transform={mirrored}>
            <g transform={scale}>
              {paths?.fillPath && <path d={paths.fillPath} fill={fill} />}
              {paths?.path && (
                <path d={paths.path} fill={fill} fillRule="evenodd" vectorEffect="non-scaling-stroke" {...stroke} />
              )}
              {paths?.strokePath && (
                <path d={paths.strokePath} vectorEffect="non-scaling-stroke" {...stroke} fill="none" />
              )}
            </g>
          </g>
        )}
      </svg>
      {!isLine && (
        <ShapeText shape={shape} margins={presetTextMargins(shapeType, { w: width, h: height })} field={field} />
      )}
    </div>
  );
}

interface Stroke {
  readonly stroke: string;
  readonly strokeWidth: number;
  readonly strokeDasharray?: string | undefined;
  readonly strokeLinecap?: "round" | "square" | "butt";
}

const DASHES: Readonly<Record<string, readonly number[]>> = {
  dot: [1, 3],
  sysDot: [1, 1],
  dash: [4, 3],
  sysDash: [3, 1],
  lgDash: [8, 3],
  dashDot: [4, 3, 1, 3],
  sysDashDot: [3, 1, 1, 1],
  lgDashDot: [8, 3, 1, 3],
  lgDashDotDot: [8, 3, 1, 3, 1, 3],
};

/** A new shape has no line properties yet. It is drawn with the line of its default style. */
function strokeOf({ lineColor, lineWidth, lineDash, lineCap }: VisualObject, fallback: string | undefined): Stroke {
  const width = (lineWidth ?? 1) * PX_PER_PT;
  const dash = lineDash === undefined ? undefined : DASHES[lineDash];
  return {
    stroke: lineColor ?? fallback ?? "none",
    strokeWidth: width,
    strokeLinecap: lineCap === "rnd" ? "round" : lineCap === "sq" ? "square" : "butt",
    ...(dash && { strokeDasharray: dash.map((part) => part * width).join(" ") }),
  };
}

function Gradient({
  id,
  gradient,
}: {
  readonly id: string;
  readonly gradient: NonNullable<VisualObject["fillGradient"]>;
}) {
  return (
    <defs>
      <linearGradient id={id} gradientTransform={`rotate(${gradient.angle} 0.5 0.5)`}>
        {gradient.stops.map(({ position, color }) => (
          <stop key={`${position} ${color}`} offset={position} stopColor={color} />
        ))}
      </linearGradient>
    </defs>
  );
}

const OWN_LINES: Readonly<Record<string, string>> = { lineBent: "bentConnector3", lineCurved: "curvedConnector3" };

interface LineProps extends Omit<Props, "accent" | "field"> {
  readonly stroke: Stroke;
}

function LineDrawing({ shape, width, height, stroke }: LineProps) {
  const { shapeType = "line", flipH = false, flipV = false } = shape;
  // New lines, which have no path of a file yet, run upwards. They are saved in the same way.
  const isOwn = shape.drawingPath === undefined && shapeType.startsWith("line");
  const preset = OWN_LINES[shapeType] ?? (shapeType.startsWith("line") ? "line" : shapeType);
  const points = connectorPoints(preset, width, height, flipH, isOwn ? !flipV : flipV);
  const at = (index: number) => [points[2 * index] ?? 0, points[2 * index + 1] ?? 0] as const;
  const last = points.length / 2 - 1;
  const bezier = preset.startsWith("curved") ? connectorBezier(points) : [];
  const rounded = (numbers: readonly number[]) => numbers.map(roundPathCoord).join(" ");
  const route =
    bezier.length > 0
      ? `M${rounded(at(0))}C${rounded(bezier)}`
      : `M${rounded(at(0))}${Array.from({ length: last }, (_, index) => `L${rounded(at(index + 1))}`).join("")}`;
  const size = HEAD_SIZE + stroke.strokeWidth;
  const hasEnd = shape.lineEnd !== undefined || shapeType.startsWith("lineArrow");
  const hasStart = shape.lineStart !== undefined || shapeType === "lineArrowDouble";
  const heads = [
    ...(hasEnd ? [arrowHeadPath(...at(last - 1), ...at(last), size)] : []),
    ...(hasStart ? [arrowHeadPath(...at(1), ...at(0), size)] : []),
  ];
  return (
    <>
      {/* An invisible wider line, so that clicks beside the thin one also select it. */}
      <path d={route} fill="none" stroke="transparent" strokeWidth={12} pointerEvents="stroke" />
      <path d={route} fill="none" {...stroke} />
      {heads.length > 0 && <path d={heads.join(" ")} fill="none" {...stroke} strokeDasharray="none" />}
    </>
  );
}

const ALIGNMENT: Readonly<Record<string, CSSProperties["textAlign"]>> = { ctr: "center", r: "right", just: "justify" };
const ANCHORS: Readonly<Record<string, CSSProperties["justifyContent"]>> = { ctr: "center", b: "flex-end" };

interface TextProps extends Pick<Props, "shape" | "field"> {
  /** The distances between the edges of the box and the area for text, which depends on the outline. */
  readonly margins: ReturnType<typeof presetTextMargins>;
}

export const paragraphStyle = ({ align }: ShapeParagraph): CSSProperties => ({ textAlign: ALIGNMENT[align ?? ""] });
export const runStyle = (run: ShapeParagraph["runs"][number]): CSSProperties => ({
  color: run.color ?? undefined,
  fontWeight: run.bold ? 700 : undefined,
  fontStyle: run.italic ? "italic" : undefined,
  textDecoration: run.underline ? "underline" : undefined,
  fontSize: run.size ? `${run.size * PX_PER_PT}px` : undefined,
});

function ShapeText({ shape, margins, field }: TextProps) {
  const { text = "", textColor } = shape;
  if (!text && !field) return null;
  const isTextBox = shape.name === "TextBox" && shape.drawingPath === undefined;
  const isOwn = shape.drawingPath === undefined;
  const paragraphs: readonly ShapeParagraph[] =
    shape.paragraphs ??
    text.split("\n").map((line) => ({ ...(!isTextBox && { align: "ctr" }), runs: [{ text: line }] }));
  const anchor = shape.textAnchor ?? (isOwn && !isTextBox ? "ctr" : "t");
  const box: CSSProperties = {
    color: textColor ?? "#000000",
    justifyContent: ANCHORS[anchor] ?? "flex-start",
    ...(margins && { inset: `${margins.t}px ${margins.r}px ${margins.b}px ${margins.l}px` }),
  };
  if (field) return field({ box, paragraphs });
  return (
    <div className="shape-text" style={box}>
      {paragraphs.map((paragraph, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a paragraph is known by its place
        <p key={at} style={paragraphStyle(paragraph)}>
          {paragraph.runs.map((run, place) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a run is known by its place
            <span key={place} style={runStyle(run)}>
              {run.text}
            </span>
          ))}
          {paragraph.runs.every((run) => run.text === "") && <br />}
        </p>
      ))}
    </div>
  );
}
