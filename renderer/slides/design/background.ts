/** The backgrounds of the selected slides. */
import type { RenderSlide, SlidesArg } from "../../../pptx-runtime/contract/index.ts";
import { defineMessages } from "../../ui-kit/index.ts";
import {
  api,
  currentSlide,
  type EditorCommand,
  editDeck,
  editor,
  FIT_WIDTH,
  inOneStep,
  selectedSlideIndices,
  setStatus,
  withIndexesIn,
} from "../editor/index.ts";
import { editSelectedSlides, inTurn, ON_SLIDES } from "../whole-slides/index.ts";

export const t = defineMessages({
  format: ["设置背景格式", "Format Background"],
  fill: ["填充", "Fill"],
  solid: ["纯色填充", "Solid fill"],
  gradient: ["渐变填充", "Gradient fill"],
  image: ["图片填充", "Picture fill"],
  color: ["颜色", "Colour"],
  from: ["起始颜色", "From"],
  to: ["结束颜色", "To"],
  type: ["类型", "Type"],
  linear: ["线性", "Linear"],
  radial: ["射线", "Radial"],
  angle: ["角度", "Angle"],
  pick: ["选择图片…", "Choose a Picture…"],
  tile: ["将图片平铺为纹理", "Tile the picture"],
  hideGraphics: ["隐藏背景图形", "Hide background graphics"],
  toAll: ["应用到全部", "Apply to All"],
  appliedToAll: ["背景已应用到全部幻灯片", "The background is applied to all slides"],
  cannotRepeat: [
    "图案和多色渐变背景不能应用到全部。",
    "A pattern or a gradient of many colours can't be applied to all.",
  ],
  reset: ["重置背景", "Reset Background"],
});

export const formatBackground: EditorCommand = {
  id: "design.background",
  label: t.format,
  icon: "background",
  ...ON_SLIDES,
  run: () => editor.setState({ pane: "background" }),
};

export interface Gradient {
  readonly kind: "gradient";
  readonly from: string;
  readonly to: string;
  readonly angleDeg: number;
  readonly radial: boolean;
}

type Paint = { readonly kind: "solid"; readonly color: string } | Gradient | { readonly kind: "reset" };
type PictureMode = Extract<SlidesArg<"editBackground">, { kind: "image" }>["mode"];

const [PAPER, PALE_BLUE] = ["#FFFFFF", "#CFE0FA"];
const ALL_SLIDES = { slideIndex: -1, ...FIT_WIDTH };

export function colorOf({ background }: RenderSlide): string {
  if (background.kind === "gradient") return background.stops[0]?.color ?? PAPER;
  return background.kind === "solid" ? background.color : PAPER;
}

/** The slide's gradient, or the one that it would start with. */
export function gradientOf(slide: RenderSlide): Gradient {
  const own = slide.background.kind === "gradient" ? slide.background : undefined;
  const to = own?.stops.at(-1)?.color ?? PALE_BLUE;
  return { kind: "gradient", from: colorOf(slide), to, angleDeg: own?.angleDeg ?? 90, radial: own?.radial ?? false };
}

export function setBackground(
  paint: Paint | { readonly kind: "graphics"; readonly hidden: boolean },
): Promise<unknown> {
  return editSelectedSlides((where) => ({ op: "setBackground", ...where, ...paint }));
}

/** Sets a picture as the background. The person picks a file or, with `pick` off, it is the current slide's picture. */
export function setPictureBackground(mode: PictureMode, pick: boolean): Promise<void> {
  return inTurn(async (state) => {
    const { current: slideIndex } = state;
    const alsoOn = selectedSlideIndices(state).filter((index) => index !== slideIndex);
    const picture = { kind: "image", mode, pick, sourceSlideIndex: slideIndex, alsoOn } as const;
    await editDeck(() => api.editBackground({ ...picture, slideIndex, ...FIT_WIDTH }));
  });
}

/** The edit that gives another slide this slide's background. Undefined if no edit can repeat it. */
export function backgroundEditOf(slide: RenderSlide, slideIndex: number) {
  const { background, bgOwn } = slide;
  if (!bgOwn) return { kind: "reset" } as const;
  if (background.kind === "solid") return { kind: "solid", color: background.color } as const;
  if (background.kind === "gradient" && background.stops.length <= 2) return gradientOf(slide);
  if (background.kind !== "image") return undefined;
  return { kind: "image", mode: background.mode, pick: false, sourceSlideIndex: slideIndex } as const;
}

export function applyBackgroundToAll(): Promise<void> {
  return inTurn(async (state) => {
    const slide = currentSlide(state);
    const edit = slide && backgroundEditOf(slide, state.current);
    if (!slide || !edit) return;
    const hidden = slide.bgGraphicsHidden ?? false;
    const applied = await inOneStep(async () => {
      if (state.slides.some((other) => other.bgGraphicsHidden !== slide.bgGraphicsHidden)) {
        await api.editBackground({ ...ALL_SLIDES, kind: "hideGraphics", hidden });
      }
      return editDeck(() => withIndexesIn(state.slides, () => api.editBackground({ ...ALL_SLIDES, ...edit })));
    });
    if (applied) setStatus(t.appliedToAll());
  });
}
