import type { LucideIcon } from "lucide-react";
import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";

const ICON_PICTURE_SIZE = 256;

function markupOf(Icon: LucideIcon, color: string): string {
  const holder = document.createElement("div");
  const root = createRoot(holder);
  flushSync(() => root.render(<Icon size={ICON_PICTURE_SIZE} color={color} strokeWidth={1.5} />));
  const markup = new XMLSerializer().serializeToString(holder.firstChild ?? holder);
  root.unmount();
  return markup;
}

/** The icon as a PNG. */
export async function rasterizeIcon(icon: LucideIcon, color: string): Promise<string> {
  const image = new Image();
  image.src = `data:image/svg+xml;charset=utf-8,${encodeURIComponent(markupOf(icon, color))}`;
  await image.decode().catch(() => {
    throw new Error("icon rasterization failed");
  });
  const canvas = Object.assign(document.createElement("canvas"), {
    width: ICON_PICTURE_SIZE,
    height: ICON_PICTURE_SIZE,
  });
  const context = canvas.getContext("2d");
  if (!context) throw new Error("canvas 2d context unavailable");
  context.drawImage(image, 0, 0, ICON_PICTURE_SIZE, ICON_PICTURE_SIZE);
  return canvas.toDataURL("image/png");
}
