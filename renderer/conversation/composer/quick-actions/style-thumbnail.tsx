import type { Decoration, PageDesign, SlideStyle, TextPlace } from "../../../../shared/slide-styles/index.ts";

/** The lengths of the drawn lines of text, as shares of the available width. */
const LINES = [0.86, 0.94, 0.62];
const BARS_WIDTH = 460;

interface ThumbnailProps {
  readonly style: SlideStyle;
  readonly of: "cover" | "page";
  readonly title: string;
}

/**
 * A small picture of a style, drawn with its own colours and fonts. Assistive technology ignores it, since the style's
 * name stands beside it.
 */
export function StyleThumbnail({ style, of, title }: ThumbnailProps) {
  const { colors, majorFont } = style;
  const { background, decorations, title: heading, content }: PageDesign = style[of];
  const [x, y, width] = content.frame;
  return (
    <svg viewBox="0 0 1280 720" aria-hidden="true">
      <rect width={1280} height={720} fill={colors[background]} />
      {decorations.map((decoration) => (
        <Shape key={decoration.frame.join()} {...decoration} color={colors[decoration.fill]} />
      ))}
      <text
        {...anchorOf(heading)}
        fontFamily={`"${majorFont}", var(--ui-font)`}
        fontSize={heading.size * 1.4}
        fontWeight={600}
        fill={colors[heading.color]}
      >
        {title}
      </text>
      {of === "page" &&
        LINES.map((share, index) => (
          <rect
            key={share}
            x={x}
            y={y + 40 + index * 56}
            width={width * 0.5 * share}
            height={18}
            rx={9}
            fill={colors[content.color]}
            opacity={0.25}
          />
        ))}
      {of === "page" && <Bars colors={colors} x={x + width - BARS_WIDTH} bottom={600} />}
    </svg>
  );
}

function anchorOf({ frame: [x, y, width, height], size, isCentered, isAtTop }: TextPlace) {
  const baseline = isAtTop ? y + size * 1.4 : y + height * 0.8;
  return isCentered ? { x: x + width / 2, y: baseline, textAnchor: "middle" as const } : { x, y: baseline };
}

function Shape({ kind, frame: [x, y, w, h], color }: Decoration & { readonly color: string | undefined }) {
  if (kind === "rect") return <rect x={x} y={y} width={w} height={h} fill={color} />;
  if (kind === "ellipse") return <ellipse cx={x + w / 2} cy={y + h / 2} rx={w / 2} ry={h / 2} fill={color} />;
  return <polygon points={`${x},${y} ${x},${y + h} ${x + w},${y + h}`} fill={color} />;
}

function Bars({ colors, x, bottom }: { colors: SlideStyle["colors"]; x: number; bottom: number }) {
  return [220, 340, 280, 400].map((height, index) => (
    <rect
      key={height}
      x={x + index * 108}
      y={bottom - height}
      width={72}
      height={height}
      fill={colors[`accent${index + 1}`]}
    />
  ));
}
