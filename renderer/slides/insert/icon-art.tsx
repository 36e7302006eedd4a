/** An icon in one of its styles, for the dialog and for the slide. */
import type { LucideIcon } from "lucide-react";
import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";
import { colorLuminance } from "../../../pptx-runtime/paint/index.ts";
import { drawable, type PictureSource, pictureOfCanvas } from "../drawing/index.ts";

export type IconStyle = "outline" | "circle" | "tile";

export interface IconLook {
  readonly glyph: LucideIcon;
  readonly style: IconStyle;
  readonly color: string;
}

const PICTURE_SIDE_PX = 512;
const LIGHT_FROM = 0.6;

export function IconArt({ glyph: Glyph, style, color, size }: IconLook & { readonly size: number }) {
  if (style === "outline") return <Glyph size={size} color={color} strokeWidth={1.5} aria-hidden />;
  const ink = (colorLuminance(color) ?? 0) > LIGHT_FROM ? "#1F2329" : "#FFFFFF";
  return (
    <svg width={size} height={size} viewBox="0 0 40 40" aria-hidden="true">
      <rect width={40} height={40} rx={style === "circle" ? 20 : 8} fill={color} />
      <Glyph x={9} y={9} size={22} color={ink} strokeWidth={1.75} />
    </svg>
  );
}

function svgText(look: IconLook): string {
  const holder = document.createElement("div");
  const root = createRoot(holder);
  flushSync(() => root.render(<IconArt {...look} size={PICTURE_SIDE_PX} />));
  const text = new XMLSerializer().serializeToString(holder.firstChild ?? holder);
  root.unmount();
  return text;
}

export async function iconPicture(look: IconLook): Promise<PictureSource> {
  const image = new Image();
  image.src = `data:image/svg+xml,${encodeURIComponent(svgText(look))}`;
  await image.decode();
  const canvas = Object.assign(document.createElement("canvas"), { width: PICTURE_SIDE_PX, height: PICTURE_SIDE_PX });
  drawable(canvas.getContext("2d")).drawImage(image, 0, 0, PICTURE_SIDE_PX, PICTURE_SIDE_PX);
  return pictureOfCanvas(canvas);
}
