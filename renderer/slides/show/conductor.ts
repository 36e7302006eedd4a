/** Moves a show on and back, and tells the host of every move, for the audience. */
import type { RenderSlide, ShowInkEvent, ShowMedia } from "../../../pptx-runtime/contract/index.ts";
import { AsyncMutex } from "../../../shared/index.ts";
import { api, placeOf, reportFailure } from "../editor/index.ts";
import { neighbourOf, type Scene, Scenes } from "./scenes.ts";
import { display, displayInk, EMPTY_SCREEN, type Position, type Screen, screen } from "./screen.ts";

export class Conductor {
  /** Makes one move at a time, since keys may come faster than slides load. */
  readonly #turns = new AsyncMutex();
  #scenes = new Scenes([]);
  /** The ink on each slide, by the slide's id. */
  readonly #inks = new Map<string, Screen["strokes"]>();
  #isOver = false;

  constructor(readonly exit: () => void) {}

  /** Loads the slides at the start, and again when somebody changes the deck during the show. */
  load(slides: readonly RenderSlide[], firstId: string): void {
    this.#inTurn(async () => {
      this.#scenes.release();
      this.#scenes = new Scenes(slides);
      const { shown } = screen.getState();
      if (!shown) {
        const first = placeOf(firstId, slides);
        return this.#enter(first < 0 ? neighbourOf(slides, -1, 1) : first, 1);
      }
      const { position } = shown;
      const moved = placeOf(position.slideId, slides);
      const scene = await this.#scenes.at(moved < 0 ? Math.min(position.idx, slides.length - 1) : moved);
      if (!scene) return this.exit();
      this.#show(scene, { ...position, played: Math.min(position.played, scene.steps.length) });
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
      // A step that plays by itself belongs to the slide's arrival, and can't be taken back alone.
      const minPlayed = steps[0]?.auto ? 1 : 0;
      const played = at.playing ? at.played : at.played - 1;
      if (played >= minPlayed) return { played, playing: false, fresh: false };
      return this.#enter(neighbourOf(this.#scenes.slides, at.idx, -1), -1);
    });

  readonly goTo = (index: number | undefined) => this.#inTurn(() => this.#enter(index, 1));
  readonly goToSlide = (slideId: string | undefined) =>
    this.#inTurn(() => this.#enter(placeOf(slideId, this.#scenes.slides), 1));
  readonly first = () => this.goTo(neighbourOf(this.#scenes.slides, -1, 1));
  readonly last = () => this.goTo(neighbourOf(this.#scenes.slides, this.#scenes.slides.length, -1));
  readonly toggleBlack = () => this.#cover(false);
  readonly toggleWhite = () => this.#cover(true);
  readonly tellMedia = (media: ShowMedia) => this.#move(() => ({ media }));
  readonly erase = () => this.ink({ type: "clear" });

  /** Goes on when the transition or the step that ran at this position has ended. */
  readonly finish = (ran: Position) =>
    this.#move((at) => {
      if ((["slideId", "played", "fresh", "playing"] as const).some((key) => at[key] !== ran[key])) return {};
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

  /** Covers the screen in black or white. The same key again uncovers it. */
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
    this.#show(scene, { ...moment, ended: false, black: false });
  }

  /** Puts the old slide's ink away, and the new one's back. Ink stays with its slide until the show ends. */
  #changeInk({ slide: { slideId = "" } }: Scene): void {
    const { shown, strokes } = screen.getState();
    if (shown) this.#inks.set(shown.scene.slide.slideId ?? "", strokes);
    if (strokes.length > 0) this.erase();
    for (const { color, points } of this.#inks.get(slideId) ?? []) {
      for (const [index, point] of points.entries())
        this.ink(index === 0 ? { type: "stroke-start", ...point, color } : { type: "stroke-move", ...point });
    }
  }

  #shows({ slide }: Scene): boolean {
    return screen.getState().shown?.position.slideId === slide.slideId;
  }

  /** Changes the position. `step` returns the changes on the present slide, or goes to another slide itself. */
  #move(step: (at: Position, scene: Scene) => Partial<Position> | Promise<unknown>): void {
    this.#inTurn(async () => {
      const { shown } = screen.getState();
      const change = shown && (await step(shown.position, shown.scene));
      if (shown && change) this.#show(shown.scene, { ...shown.position, ...change });
    });
  }

  #show(scene: Scene, moment: Omit<Position, "idx" | "slideId">): void {
    if (this.#isOver) return;
    const position = { ...moment, idx: scene.index, slideId: scene.slide.slideId };
    display(scene, position);
    void api.presenterSync(position);
  }

  #inTurn(task: () => Promise<void>): void {
    this.#turns.run(async () => this.#isOver || task()).catch(reportFailure);
  }
}
