/** Loads all that a show needs of a slide, ahead of its turn. */
import type { RenderSlide, TransitionKind } from "../../../pptx-runtime/contract/index.ts";
import { ended, getOrCreate } from "../../../shared/index.ts";
import { type AnimationStep, buildAnimationSteps } from "../animations/index.ts";
import { prepareSlides } from "../drawing/index.ts";
import { api, askSlide } from "../editor/index.ts";
import type { Side } from "../transitions/index.ts";

export interface Scene extends Omit<Side, "states"> {
  readonly index: number;
  readonly transition: TransitionKind;
  readonly steps: readonly AnimationStep[];
  /** The next slide's scene, if it is loaded. */
  readonly next: () => Promise<Scene> | undefined;
}

/** The next slide in that direction that is not hidden. */
export function neighbourOf(slides: readonly RenderSlide[], index: number, direction: 1 | -1): number | undefined {
  let at = index + direction;
  while (slides[at]?.hidden) at += direction;
  return slides[at] && at;
}

/** Keeps the slide that was last asked for and its two neighbours, with their pictures. */
export class Scenes {
  readonly #held = new Map<number, { scene: Promise<Scene>; release(): void }>();

  constructor(readonly slides: readonly RenderSlide[]) {}

  async at(index: number): Promise<Scene | undefined> {
    const wanted = [index, neighbourOf(this.slides, index, 1), neighbourOf(this.slides, index, -1)];
    const [scene] = wanted.map((at) => (at === undefined ? undefined : this.#hold(at)));
    this.release(wanted);
    return scene;
  }

  release(except: readonly (number | undefined)[] = []): void {
    for (const [index, { release }] of this.#held) {
      if (except.includes(index)) continue;
      release();
      this.#held.delete(index);
    }
  }

  #hold(index: number): Promise<Scene> | undefined {
    const slide = this.slides[index];
    if (!slide) return undefined;
    return getOrCreate(this.#held, index, () => {
      const { ready, release } = prepareSlides([slide]);
      const ask = <Answer>(call: (slideIndex: number) => Promise<Answer>) => askSlide(slide.slideId, call);
      const details = Promise.all([ask(api.getTransition), ask(api.getAnimations), ask(api.getShapeKeys), ready]);
      const scene = details.then(([transition = "none", items = [], shapeKeys = []]) => ({
        index,
        slide,
        transition,
        shapeKeys,
        steps: buildAnimationSteps(items),
        next: () => this.#held.get(neighbourOf(this.slides, index, 1) ?? -1)?.scene,
      }));
      // A neighbour's failure is reported when that slide is shown.
      void ended(scene);
      return { scene, release };
    }).scene;
  }
}
