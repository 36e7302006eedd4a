import type { LucideIcon } from "lucide-react";
import { useState } from "react";
import { colorLuminance } from "../../../pptx-runtime/paint/index.ts";
import { IconLibraryDialog, iconCanvas } from "../../icon-library/index.ts";
import { defineMessages, SegmentedControl } from "../../ui-kit/index.ts";
import { type PictureSource, pictureOfCanvas } from "../drawing/index.ts";
import {
  api,
  currentSlide,
  editor,
  editSlide,
  FIT_WIDTH,
  holdingKeys,
  reportFailure,
  selectWithKeys,
  setStatus,
} from "../editor/index.ts";
import { ThemeColorButton, useThemeColors } from "../format/index.ts";

const PICTURE_SIDE_PX = 512;
const LIGHT_FROM = 0.6;

const t = defineMessages({
  style: ["样式", "Style"],
  color: ["图标颜色", "Icon colour"],
  outline: ["线条", "Line"],
  circle: ["圆形底", "Circle"],
  tile: ["方形底", "Tile"],
  inserted: ["已插入图标“{name}”", "Icon “{name}” inserted"],
  failed: ["图标未能插入，请重试。", "The icon could not be inserted. Please try again."],
});

const STYLES = ["outline", "circle", "tile"] as const;
const SIDE_PX = 96;

async function insertIcon(name: string, look: IconLook): Promise<void> {
  const source = await iconPicture(look);
  const slide = currentSlide(editor.getState());
  if (!slide) return;
  const [xPx, yPx] = [Math.round((slide.widthPx - SIDE_PX) / 2), Math.round((slide.heightPx - SIDE_PX) / 2)];
  const picture = { ...source, xPx, yPx, wPx: SIDE_PX, hPx: SIDE_PX, ...FIT_WIDTH, name: `Icon ${name}` };
  const answer = await editSlide((slideIndex) => api.addImageBytes({ slideIndex, ...picture }));
  if (!answer || "error" in answer) return;
  selectWithKeys([answer.sourceId]);
  setStatus(t.inserted({ name }));
}

export function IconDialog({ close }: { readonly close: () => void }) {
  const [style, setStyle] = useState<IconStyle>("outline");
  const [pickedColor, setPickedColor] = useState<string>();
  const accent = useThemeColors().find(({ slot }) => slot === "accent1")?.color;
  const color = pickedColor ?? accent ?? "#1F2329";
  return (
    <IconLibraryDialog
      close={close}
      preview={(glyph) => <IconArt glyph={glyph} style={style} color={color} size={32} />}
      looks={
        <>
          <SegmentedControl
            label={t.style()}
            items={STYLES.map((value) => ({ value, label: t[value]() }))}
            value={style}
            onChange={setStyle}
          />
          <ThemeColorButton label={t.color()} value={color} onPick={(choice) => setPickedColor(choice.color)} />
        </>
      }
      insert={(glyph, name) => {
        holdingKeys(() => insertIcon(name, { glyph, style, color })).catch(() => reportFailure(t.failed()));
      }}
    />
  );
}

/** An icon in one of its styles, for the dialog and for the slide. */
type IconStyle = "outline" | "circle" | "tile";

interface IconLook {
  readonly glyph: LucideIcon;
  readonly style: IconStyle;
  readonly color: string;
}

function IconArt({ glyph: Glyph, style, color, size }: IconLook & { readonly size: number }) {
  if (style === "outline") return <Glyph size={size} color={color} strokeWidth={1.5} aria-hidden />;
  const ink = (colorLuminance(color) ?? 0) > LIGHT_FROM ? "#1F2329" : "#FFFFFF";
  return (
    <svg width={size} height={size} viewBox="0 0 40 40" aria-hidden="true">
      <rect width={40} height={40} rx={style === "circle" ? 20 : 8} fill={color} />
      <Glyph x={9} y={9} size={22} color={ink} strokeWidth={1.75} />
    </svg>
  );
}

async function iconPicture(look: IconLook): Promise<PictureSource> {
  return pictureOfCanvas(await iconCanvas(<IconArt {...look} size={PICTURE_SIDE_PX} />, PICTURE_SIDE_PX));
}
