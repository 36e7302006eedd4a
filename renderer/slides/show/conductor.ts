/** Moves a show on and back, and tells the host of every move, for the audience. */
import type { RenderSlide, ShowInkEvent, ShowMedia } from "../../../pptx-runtime/contract/index.ts";
import { AsyncMutex } from "../../../shared/index.ts";
import { api, reportFailure } from "../editor/index.ts";
import { neighbourOf, type Scene, Scenes } from "./scenes.ts";
import { display, displayInk, EMPTY_SCREEN, type Position, type Screen, screen } from "./screen.ts";

export class Conductor {
  /** Keys may come faster than slides load. */
  readonly #turns = new AsyncMutex();
  #scenes = new Scenes([]);
  /** What was drawn on each slide, by its id. */
  readonly #drawn = new Map<string, Screen["strokes"]>();
  #isOver = false;

  constructor(readonly exit: () => void) {}

  /** At the start, and again when somebody changes the deck during the show. */
  load(slides: readonly RenderSlide[], first: number): void {
    this.#inTurn(async () => {
      this.#scenes.release();
      this.#scenes = new Scenes(slides);
      const position = screen.getState().shown?.position;
      if (!position) return this.#enter(first, 1);
      const scene = await this.#scenes.at(Math.min(position.idx, slides.length - 1));
      if (!scene) return this.exit();
      this.#show(scene, { ...position, idx: scene.index, played: Math.min(position.played, scene.steps.length) });
    });
  }

  readonly next = () =>
    this.#move(async (at, { steps }) => {
      if (at.black) return { black: false };
      if (at.ended) return this.exit();
      if (at.fresh && at.playing) return { fresh: false };
      if (at.playing) return { played: at.played + 1, playing: false };
      if (at.played < steps.length) return { playing: true, fresh: false };
      const next = neighbourOf(this.#scenes.slides, at.idx, 1);
      return next === undefined ? { ended: true, fresh: false } : this.#enter(next, 1);
    });

  readonly previous = () =>
    this.#move(async (at, { steps }) => {
      if (at.black || at.ended) return { black: false, ended: false };
      // What plays by itself belongs to the slide's arrival.
      const least = steps[0]?.auto ? 1 : 0;
      const played = at.playing ? at.played : at.played - 1;
      if (played >= least) return { played, playing: false, fresh: false };
      return this.#enter(neighbourOf(this.#scenes.slides, at.idx, -1), -1);
    });

  readonly goTo = (index: number | undefined) => this.#inTurn(() => this.#enter(index, 1));
  readonly first = () => this.goTo(neighbourOf(this.#scenes.slides, -1, 1));
  readonly last = () => this.goTo(neighbourOf(this.#scenes.slides, this.#scenes.slides.length, -1));
  readonly toggleBlack = () => this.#cover(false);
  readonly toggleWhite = () => this.#cover(true);
  readonly tellMedia = (media: ShowMedia) => this.#move(() => ({ media }));
  readonly erase = () => this.ink({ type: "clear" });

  /** The transition or the step that ran at that position has come to its end. */
  readonly finish = (ran: Position) =>
    this.#move((at) => {
      if ((["idx", "played", "fresh", "playing"] as const).some((key) => at[key] !== ran[key])) return {};
      return at.fresh ? { fresh: false } : { played: at.played + 1, playing: false };
    });

  ink(event: ShowInkEvent): void {
    displayInk(event);
    void api.presenterInk(event);
  }

  dispose(): void {
    this.#isOver = true;
    this.#scenes.release();
    screen.setState(EMPTY_SCREEN);
  }

  /** The same key again takes the cover away. */
  #cover(white: boolean): void {
    this.#move((at) => (at.black && Boolean(at.white) === white ? { black: false } : { black: true, white }));
  }

  async #enter(index: number | undefined, direction: 1 | -1): Promise<void> {
    const scene = index === undefined ? undefined : await this.#scenes.at(index);
    if (!scene) return;
    const { steps, transition } = scene;
    const moment =
      direction > 0
        ? { played: 0, playing: steps[0]?.auto ?? false, fresh: transition !== "none" && !this.#shows(scene) }
        : { played: steps.length, playing: false, fresh: false };
    this.#changeInk(scene);
    this.#show(scene, { idx: scene.index, ...moment, ended: false, black: false });
  }

  /** Ink stays with its slide until the show ends. */
  #changeInk({ slide: { slideId = "" } }: Scene): void {
    const { shown, strokes } = screen.getState();
    if (shown) this.#drawn.set(shown.scene.slide.slideId ?? "", strokes);
    if (strokes.length > 0) this.erase();
    for (const { color, points } of this.#drawn.get(slideId) ?? []) {
      for (const [index, point] of points.entries())
        this.ink(index === 0 ? { type: "stroke-start", ...point, color } : { type: "stroke-move", ...point });
    }
  }

  #shows({ index }: Scene): boolean {
    return screen.getState().shown?.scene.index === index;
  }

  /** `step` answers what changes on this slide, or leaves the slide itself. */
  #move(step: (at: Position, scene: Scene) => Partial<Position> | Promise<unknown>): void {
    this.#inTurn(async () => {
      const { shown } = screen.getState();
      const change = shown && (await step(shown.position, shown.scene));
      if (shown && change) this.#show(shown.scene, { ...shown.position, ...change });
    });
  }

  #show(scene: Scene, position: Position): void {
    if (this.#isOver) return;
    display(scene, position);
    void api.presenterSync(position);
  }

  #inTurn(task: () => Promise<void>): void {
    this.#turns.run(async () => this.#isOver || task()).catch(reportFailure);
  }
}
