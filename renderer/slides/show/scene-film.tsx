/**
 * Plays a scene on the one canvas that a show keeps, since a large canvas takes several frames to make. What a change
 * of slide needs is painted beforehand, while nothing moves.
 */
import { useEffect, useMemo } from "react";
import { ended } from "../../../shared/index.ts";
import { Film, type StepPainter, stepPainter } from "../animations/index.ts";
import { type Passage, pictureOf, transitionFilm } from "../transitions/index.ts";
import type { Scene } from "./scenes.ts";
import { type Position, passageInto, sideOf } from "./screen.ts";

interface SceneFilmProps {
  readonly scene: Scene;
  readonly position: Position;
  readonly passage: Passage | undefined;
  readonly width: number;
  readonly pixelWidth: number;
  readonly onEnd: () => void;
}

export function SceneFilm({ scene, position, passage, onEnd, ...size }: SceneFilmProps) {
  const { slide, steps } = scene;
  const { played, playing } = position;
  const { pixelWidth } = size;
  const transition = useMemo(() => passage && transitionFilm(passage, pixelWidth), [passage, pixelWidth]);
  const painter = useMemo(
    () => (transition ? undefined : scenePainter(scene, pixelWidth)),
    [transition, scene, pixelWidth],
  );
  usePicturesAhead(scene, played, pixelWidth, playing ? undefined : painter);
  return (
    <Film
      {...size}
      slide={slide}
      take={passage ?? `${slide.slideId}/${played}`}
      durationMs={transition?.durationMs ?? (playing ? (steps[played]?.totalMs ?? 0) : undefined)}
      paint={(ctx, timeMs) => (transition ? transition.paint(ctx, timeMs) : painter?.paint(ctx, played, timeMs))}
      onEnd={onEnd}
    />
  );
}

function scenePainter(scene: Scene, pixelWidth: number): StepPainter {
  const { slide, steps } = scene;
  if (steps.length > 0) return stepPainter(slide, steps, pixelWidth);
  const picture = pictureOf(sideOf(scene, 0), pixelWidth);
  return { paint: (ctx) => ctx.drawImage(picture, 0, 0, slide.widthPx, slide.heightPx), ahead: () => [] };
}

/** The work that can be done ahead: first for the next key, then for the next slide. */
async function* piecesAhead(scene: Scene, played: number, pixelWidth: number, painter: StepPainter) {
  yield* painter.ahead(played);
  const next = await scene.next();
  if (!next) return;
  yield () => pictureOf(sideOf(next, 0), pixelWidth);
  const passage = played === scene.steps.length && passageInto(next, sideOf(scene, played));
  if (passage) yield* transitionFilm(passage, pixelWidth).ahead;
}

/** Paints ahead in the pauses of a show, and never longer than the browser is idle. */
function usePicturesAhead(scene: Scene, played: number, pixelWidth: number, painter: StepPainter | undefined): void {
  useEffect(() => {
    if (!painter) return;
    let request = 0;
    let isWanted = true;
    const paint = async () => {
      let idle: IdleDeadline | undefined;
      for await (const piece of piecesAhead(scene, played, pixelWidth, painter)) {
        if (!isWanted) return;
        if (!idle?.timeRemaining()) {
          idle = await new Promise<IdleDeadline>((done) => {
            request = requestIdleCallback(done);
          });
        }
        piece();
      }
    };
    // A failure is reported when the slide itself is shown.
    void ended(paint());
    return () => {
      isWanted = false;
      cancelIdleCallback(request);
    };
  }, [scene, played, pixelWidth, painter]);
}
